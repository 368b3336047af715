import type { ToolList } from '../../../../shared/records/toolList'
import { maskTexts } from '../../../platform/keysInTexts'
import { type Auth, authHeaders, copiedKey } from '../../connection/auth'
import { usableTools } from '../../connection/operations/toolOperations'
import { createMcpClient, type McpServer } from '../mcpClient/mcpClient'
import type { McpError } from '../mcpClient/mcpError'
import { discover } from '../signIn/discovery'
import { toolSnapshots } from './toolSnapshots'

/** The tools of an earlier list. What the user has decided about them still holds. */
type Earlier = { previous?: unknown }
type UnsavedServer = Auth & { url: string; key: string | null }
export type ToolLists = ReturnType<typeof createToolLists>

/** Guides still name the addresses of an older protocol. Most services have its successor beside it. */
const newerAddress = (address: string) => {
  const { origin, pathname } = new URL(address)
  return /\/sse\/?$/.test(pathname) ? origin + pathname.replace(/sse\/?$/, 'mcp') : null
}

/** Asks MCP servers for their tools. Whatever goes wrong is an answer. */
export const createToolLists = ({ appVersion }: { appVersion: string }) => {
  /** What the user can do about an address that refuses everything. */
  const adviceFor = async (address: string) => {
    const url = newerAddress(address)
    if (!url) return ''
    // It is not the address for which the user has given a key.
    const client = createMcpClient({ url, clientVersion: appVersion })
    const isThere = await client.initialize().then(
      () => true,
      ({ kind }: McpError) => kind === 'auth',
    )
    client.close()
    return isThere ? `Try ${url}` : 'It may know only an older version of MCP'
  }

  const listMcpTools = async ({ previous, ...server }: McpServer & Earlier): Promise<ToolList> => {
    const client = createMcpClient({ ...server, clientVersion: appVersion })
    /** A server may repeat what it was sent, and all of its answer is saved, and shared with others. */
    const masked = <Answer>(answer: Answer) => maskTexts(answer, client.sentKeys())
    try {
      const { tools, protocolVersion } = await client.listTools()
      return {
        ok: true,
        protocolVersion: masked(protocolVersion),
        tools: toolSnapshots(masked(usableTools(tools)), previous),
      }
    } catch (error) {
      const { message, kind = null, movedTo } = error as McpError
      const advice = kind === 'http' ? await adviceFor(server.url) : movedTo && `Try ${movedTo}`
      return { ok: false, error: masked(advice ? `${message}. ${advice}` : message), kind }
    } finally {
      client.close()
    }
  }

  /** Lists tools with a key that is not saved. Without one, a refusal tells whether the server takes a sign-in. */
  const fetchMcpTools = async ({
    url,
    key,
    previous,
    ...auth
  }: UnsavedServer & Earlier): Promise<ToolList> => {
    const headers = key ? authHeaders(auth, copiedKey(auth, key)) : {}
    const list = await listMcpTools({ url, headers, previous })
    const isKeySent = Object.keys(headers).length > 0
    if (list.ok || list.kind !== 'auth' || isKeySent) return list
    return discover(url).then(
      (server) => ({ ...list, signIn: server !== null }),
      // Without a kind, the card shows the reason.
      (error) => ({ ok: false, signIn: false, error: error.message }),
    )
  }

  return { listMcpTools, fetchMcpTools }
}
