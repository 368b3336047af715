import type { RequestListener } from 'node:http'
import { expect, test, vi } from 'vitest'
import { exampleCache, exampleProject } from '../../../testing/exampleProjects'
import { openConnectors, READS, todoDraft } from '../../../testing/openConnectors'
import { serve } from '../../../testing/servers/serve'

const owner = 'ada'
const ref = 'mcp:1'

type Opened = Awaited<ReturnType<typeof openConnectors>>
const server = { mcp_server_id: '1', mcp_server_name: 'Notes', mcp_server_auth: 'bearer' }
const tasks = { paths: { '/tasks': { get: { operationId: 'list', ...READS } } } }

test.each<{ what: string; send: (connectors: Opened, address: string) => Promise<unknown> }>([
  {
    what: 'the trial of a changed definition',
    send: ({ tryDraft }, api_base_url) => {
      const def = { ...todoDraft, api_base_url, api_spec: tasks }
      return tryDraft({ def, key: null, saved: { owner, ref } })
    },
  },
  {
    what: "the list of a project's tools",
    send: ({ fetchToolsFor }, mcp_server_url) => {
      const project = exampleProject('Home', { mcp_servers: [{ ...server, mcp_server_url }] })
      return fetchToolsFor({ owner, cache: exampleCache([project]), ref, previous: null })
    },
  },
])('a key that was saved for https is not sent in the clear for $what', async ({ send }) => {
  const asked = vi.fn<RequestListener>((_, response) => response.end('{}'))
  const address = await serve(asked)
  const connectors = await openConnectors()
  const { host } = new URL(address)
  await connectors.credentials.saveApiKey(owner, { ref, hosts: [host], secret: 'a key' })
  expect(await send(connectors, address)).toMatchObject({
    error: expect.stringMatching(/^Add (the|your) key first\.$/),
  })
  expect(asked).not.toHaveBeenCalled()
})
