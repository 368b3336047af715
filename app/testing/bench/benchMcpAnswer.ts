import { json } from 'node:stream/consumers'
import { createMcpClient } from '../../main/connections/mcp/mcpClient/mcpClient'
import { startServer } from '../servers/startServer'
import { compare, msOf } from './measure'

const NOTE = { id: 1, text: 'Send the invoice for 2026 "today"\n', done: false }
const NOTES = Array(Math.round(8_000_000 / JSON.stringify(NOTE).length)).fill(NOTE)

/** A tool of an MCP server answers with a document of 8 MB. */
export const benchMcpAnswer = async () => {
  const answerTo = (id?: number) => JSON.stringify({ jsonrpc: '2.0', id, result: NOTES })
  const { address: url, end } = await startServer(async (request, response) => {
    if (request.method === 'GET') return response.end(answerTo(1))
    const { id } = (await json(request)) as { id?: number }
    response.setHeader('content-type', 'text/event-stream')
    response.end(`data: ${answerTo(id)}\n\n`)
  })
  const client = createMcpClient({ url })
  await client.initialize()
  await compare({
    what: 'A tool of an MCP server answers 8 MB',
    measure: () => msOf(() => client.callTool('notes')),
    floor: 'the same as plain JSON, with a bare request',
    measureFloor: () => msOf(async () => (await fetch(url)).json()),
  })
  end()
}
