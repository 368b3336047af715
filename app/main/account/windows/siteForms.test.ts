import { expect, test, vi } from 'vitest'
import { startAccount } from '../../../testing/account/startAccount'

const onClosed = () => {}
const projectId = 'p/1'

test('each form has its window, with all ids encoded', async () => {
  const { account, service, browser } = await startAccount()
  await account.openTaskEdit({ projectId, taskId: 't?1', onClosed })
  await account.openTaskEdit({ projectId, onClosed })
  await account.openConnectionEdit({ projectId, kind: 'api', id: 'a#1', onClosed })
  await account.openConnectionEdit({ projectId, kind: 'mcp', id: 'm 1', onClosed })
  await account.openProjectsPage({ projectId, onClosed })
  await account.openProjectsPage({ onClosed })
  expect(
    browser.windows.map(({ options: { title, width, height }, loaded: [address] }) => [
      title,
      `${width}x${height}`,
      address?.replace(service.address, ''),
    ]),
  ).toEqual([
    ['Edit task', '700x700', '/projects/p%2F1/tasks/t%3F1?embed=1'],
    ['New task', '700x700', '/projects/p%2F1/tasks/new?embed=1'],
    ['Edit API', '760x760', '/projects/p%2F1/apis/a%231?embed=1'],
    ['Edit MCP server', '760x760', '/projects/p%2F1/mcp_servers/m%201?embed=1'],
    ['Edit project', '900x700', '/projects/p%2F1?embed=1'],
    ['New project', '900x700', '/projects/new?embed=1'],
  ])
})

test('a form that has made its project is the window of that project', async () => {
  const { account, service, findWindow } = await startAccount()
  const closed = vi.fn()
  await account.openProjectsPage({ onClosed: closed })
  const window = await findWindow('New project')
  window.land(`${service.address}/projects/p%2F1?embed=1`)
  window.land('https://other.example/projects/new')
  expect(await account.openProjectsPage({ projectId, onClosed })).toEqual({
    ok: false,
    alreadyOpen: true,
  })
  expect(await account.openProjectsPage({ onClosed })).toEqual({ ok: true })
  expect(closed).not.toHaveBeenCalled()
  await account.signOut()
  expect(closed).toHaveBeenCalledOnce()
})
