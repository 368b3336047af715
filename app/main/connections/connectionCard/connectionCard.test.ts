import { json } from 'node:stream/consumers'
import { expect, test, vi } from 'vitest'
import type { ConnectionToSave, SavedConnection } from '../../../shared/records/connections'
import { startProjects } from '../../../testing/account/startProjects'
import { agreeAs, startOpenServer } from '../../../testing/mcp/startOpenServer'
import {
  NOT_TICKED,
  notesDraft,
  openConnectors,
  READS,
  todoDraft,
} from '../../../testing/openConnectors'
import { serve } from '../../../testing/servers/serve'
import { createConnectionCard } from './connectionCard'

const owner = 'ada@velmo.test'

/** A card of a user with a project, whose browser agrees to every sign-in. */
const openCard = async () => {
  const { projects, service, account } = await startProjects()
  const project = service.projects.create(account, 'Clients/Acme')
  const connectors = await openConnectors({ projects, openExternal: agreeAs('ada') })
  const { credentials } = connectors
  const syncUntilReviewed = vi.fn()
  const showMainWindow = vi.fn()
  const card = createConnectionCard({
    connectors,
    credentials,
    projects,
    syncUntilReviewed,
    showMainWindow,
  })
  const getAccount = async () => ({ owner, cache: await projects.load() })
  const readKey = (ref: string, host: string) => credentials.readApiKey(owner, ref, host)
  return {
    ...connectors,
    ...card,
    projects,
    service,
    project,
    syncUntilReviewed,
    showMainWindow,
    getAccount,
    readKey,
    save: async (wanted: ConnectionToSave) => card.save(await getAccount(), wanted),
  }
}

const EXPIRED = { ok: false, error: 'The sign-in has expired. Sign in again.' }
const GONE = { ok: false, error: 'That connection is no longer available.' }

test('a card saves an API for its user, with a key for the hosts that it calls', async () => {
  const { save, readKey, getAccount, findExisting } = await openCard()
  const files = { operationId: 'files', servers: [{ url: 'https://files.example' }], ...READS }
  const def = { ...todoDraft, api_spec: { paths: { '/': { get: files } } } }
  const { ref } = expectSaved(await save({ type: 'api', def, key: 'k1' }))
  expect([await readKey(ref, 'todo.example'), await readKey(ref, 'files.example')]).toEqual([
    'k1',
    'k1',
  ])

  const split = { ...todoDraft, api_name: 'Split' }
  const other = expectSaved(await save({ type: 'api', def: split, keyFrom: ref, target: '' }))
  expect(await readKey(other.ref, 'todo.example')).toBe('k1')

  const existing = { ref }
  const renamed = { ...def, api_name: 'Tasks' }
  expect(await save({ type: 'api', def: renamed, key: 'k2', existing })).toEqual({
    ok: true,
    where: 'personal',
    ref,
    edited: true,
  })
  expect(await readKey(ref, 'todo.example')).toBe('k2')
  expect(await findExisting(await getAccount(), 'tasks')).toMatchObject({
    ref,
    def: renamed,
    target: 'personal',
    targetLabel: 'Just me (this computer)',
  })

  expect(await save({ type: 'api', def, existing: { ref: 'papi_gone' } })).toEqual(GONE)
  expect(await save({ type: 'api', def: { ...def, api_name: ' ' } })).toEqual({
    ok: false,
    error: 'connectors: a name and a description are required',
  })
})

test('a card saves a server into a project, and later what has changed', async () => {
  const { url } = await startOpenServer()
  const card = await openCard()
  const { save, readKey, getAccount, service, projects, project, syncUntilReviewed } = card
  const target = project.project_id
  const { signInId } = Object(await card.signIn(await getAccount(), { url, name: 'Notes' }))
  const list = { url, auth: 'none', authParam: null, key: null, ref: null, previous: null }
  expect(await card.fetchTools(await getAccount(), { ...list, signInId })).toMatchObject({
    ok: true,
    tools: [{ name: 'new_ada' }, { name: 'find' }],
  })
  const def = { ...notesDraft, mcp_server_url: url }
  const { ref } = expectSaved(await save({ type: 'mcp', def, signInId, target }))
  expect(await readKey(ref, new URL(url).host)).toContain('"new-ada"')
  expect(syncUntilReviewed.mock.calls).toEqual([['connectors.syncAfterSave']])
  expect(await save({ type: 'mcp', def, signInId, target })).toEqual(EXPIRED)
  expect(await save({ type: 'mcp', def, key: 'k', target })).toMatchObject({
    ok: false,
    error: 'mcp_server_name_taken',
  })

  service.items.finishReviews()
  await projects.sync()
  const account = await getAccount()
  const tools = [
    { name: 'find', ...READS },
    { name: 'new_ada', ...NOT_TICKED },
  ]
  const changed = { ...def, mcp_server_tools: { tools } }
  const existing = { ref, refetched: true }
  expect(await save({ type: 'mcp', def: changed, existing })).toMatchObject({ edited: true })
  expect(await card.refetchProjectTools({ ...account, ref })).toEqual({ ok: true, tools: 2 })
  expect(await card.findExisting(account, 'Notes')).toMatchObject({
    target,
    targetLabel: 'Project: Clients/Acme',
    def: { mcp_server_tools: { tools: tools.toReversed() } },
  })
})

test('an address that is none is told as such, and no key saved for it', async () => {
  const { save, credentials } = await openCard()
  const api = { ...todoDraft, api_base_url: 'todo.example' }
  const server = { ...notesDraft, mcp_server_url: 'notes.example/mcp' }
  expect([
    await save({ type: 'api', def: api, key: 'k' }),
    await save({ type: 'mcp', def: server, key: 'k' }),
  ]).toMatchObject([{ error: 'api_base_url_invalid' }, { error: 'mcp_server_url_invalid' }])
  expect(await credentials.list(owner)).toEqual([])
})

test('a key in an address is shared with no project', async () => {
  const { save, project, getAccount, listAll } = await openCard()
  const target = project.project_id
  const server = { ...notesDraft, mcp_server_url: 'https://notes.example/mcp?api_key=1f2e' }
  const wanted = { type: 'mcp', def: server } as const
  expect(await save({ ...wanted, target })).toMatchObject({ error: 'connector_notes_secret' })
  expect(await listAll(await getAccount())).toEqual([])
  expect(await save(wanted)).toMatchObject({ ok: true })
})

test('a project can change all else of an API whose address looks like one with a key', async () => {
  const { save, findExisting, project, projects, service, getAccount } = await openCard()
  const address = 'https://sheets.example/1BxiMVs0XRA5nFMdKvBdBZjgmUUqptlbs74OgvE2upms'
  await projects.createProjectApi(project.project_id, { ...todoDraft, api_base_url: address })
  service.items.finishReviews()
  await projects.sync()
  const found = await findExisting(await getAccount(), 'Todo')
  if (!found.ok || found.type !== 'api') throw new Error('none')
  const { def, ref } = found
  const change = (changed: Partial<typeof def>) =>
    save({ type: 'api', def: { ...def, ...changed }, existing: { ref } })
  expect(await change({ api_description: 'For tasks' })).toMatchObject({ edited: true })
  const moved = def.api_base_url.replace('sheets', 'docs')
  expect(await change({ api_base_url: moved })).toEqual({
    ok: false,
    error: 'connector_notes_secret',
  })
})

test('the key in an address does not come back to the card, which can change all else', async () => {
  const { save, findExisting, fetchTools, tryDraft, getAccount, listPersonal } = await openCard()
  const asked: string[] = []
  const host = await serve(({ url = '' }, response) => {
    asked.push(url)
    response.end()
  })
  const address = `${host}/bot1234:AAHdqTcvCH1vGWJxfSeofSAs0K5PALDsaw`
  const api = { ...todoDraft, api_base_url: address, api_auth: 'none' }
  const server = { ...notesDraft, mcp_server_url: address, mcp_server_auth: 'none' }
  const { ref } = expectSaved(await save({ type: 'api', def: api }))
  const { ref: serverRef } = expectSaved(await save({ type: 'mcp', def: server }))

  const account = await getAccount()
  const todo = await findExisting(account, 'Todo')
  const notes = await findExisting(account, 'Notes')
  expect(JSON.stringify([todo, notes])).not.toContain('AAHdq')
  if (!todo.ok || todo.type !== 'api' || !notes.ok || notes.type !== 'mcp') throw new Error('none')
  await tryDraft(account, { def: todo.def, key: null, ref })
  const access = { auth: 'none', authParam: null, key: 'k', signInId: null, previous: null }
  await fetchTools(account, { ...access, url: notes.def.mcp_server_url, ref: serverRef })
  const { pathname } = new URL(address)
  expect(asked).toEqual([`${pathname}/tasks`, pathname])

  expectSaved(await save({ ...todo, existing: { ref } }))
  expectSaved(await save({ ...notes, existing: { ref: serverRef } }))
  const { apis, mcpServers } = await listPersonal(owner)
  expect([apis[0]?.base_url, mcpServers[0]?.url]).toEqual([address, address])
})

test.each(['personal', 'project'])(
  'while the vault is locked, nothing is saved (%s), and later all of it',
  async (place) => {
    const { save, credentials, getAccount, listAll, project } = await openCard()
    const locked = vi.spyOn(credentials, 'saveApiKey').mockRejectedValue(new Error('Locked'))
    const target = place === 'project' ? project.project_id : place
    const wanted = { type: 'api', def: todoDraft, key: 'k', target, isNew: true } as const
    expect(await save(wanted)).toEqual({ ok: false, error: 'Locked' })
    expect(await listAll(await getAccount())).toEqual([])
    locked.mockRestore()

    const { ref } = expectSaved(await save(wanted))
    expect(await save(wanted)).toMatchObject({ ok: false, error: expect.stringContaining('taken') })
    expect(await credentials.list(owner)).toMatchObject([{ name: 'Todo key', connector: { ref } }])
    expect(await credentials.readApiKey(owner, ref, 'todo.example')).toBe('k')
  },
)

test.each([
  { type: 'api', def: todoDraft, route: 'apis', host: 'todo.example' },
  { type: 'mcp', def: notesDraft, route: 'mcp-servers', host: 'notes.example' },
] as const)(
  'a connection ($type) whose answer was lost is the one that is saved again',
  async (row) => {
    const { type, def, route, host } = row
    const { save, readKey, service, project, getAccount, listAll } = await openCard()
    const target = project.project_id
    const wanted = { type, def, key: 'k', target, isNew: true } as ConnectionToSave
    service.disturb(`POST /api/projects/${target}/${route}`, 'cutOff')
    expect(await save(wanted)).toMatchObject({ ok: false, transport: true })
    expect(await save(wanted)).toMatchObject({
      ok: false,
      error: expect.stringContaining('checking'),
    })
    service.items.finishReviews()
    const { ref } = expectSaved(await save(wanted))
    expect(await readKey(ref, host)).toBe('k')
    expect(await listAll(await getAccount())).toMatchObject([{ ref }])
  },
)

test('a tool that is switched off while the server lists its tools stays off', async () => {
  const { url, instead } = await startOpenServer()
  const { save, refetchProjectTools, service, projects, project, getAccount } = await openCard()
  const def = { ...notesDraft, mcp_server_url: url, mcp_server_auth: 'bearer' }
  const target = project.project_id
  const { ref } = expectSaved(await save({ type: 'mcp', def, key: 'k', target }))
  service.items.finishReviews()
  await projects.sync()

  const id = ref.replace('mcp:', '')
  instead.set('/mcp', async (request, response) => {
    instead.delete('/mcp')
    const choices = {
      find: { enabled: false, effect: 'read' },
      drop: { enabled: true, effect: 'write' },
    }
    await projects.updateProjectConnector('mcp', id, { choices })
    const { id: call } = Object(await json(request))
    const answer = { jsonrpc: '2.0', id: call, result: {} }
    response.setHeader('content-type', 'application/json').end(JSON.stringify(answer))
  })
  expect(await refetchProjectTools({ ...(await getAccount()), ref })).toMatchObject({ ok: true })
  const { row } = Object(await projects.readProjectConnector('mcp', id))
  expect(row.mcp_server_tools.tools).toContainEqual(
    expect.objectContaining({ name: 'find', 'x-velmo-enabled': false }),
  )
})

test('what was saved for a server is not used at another address', async () => {
  const { url } = await startOpenServer()
  const { url: elsewhere } = await startOpenServer()
  const { save, fetchTools, getAccount } = await openCard()
  const def = { ...notesDraft, mcp_server_url: url, mcp_server_auth: 'bearer' }
  const { ref } = expectSaved(await save({ type: 'mcp', def, key: 'saved-key' }))
  const list = { ref, auth: 'none', authParam: null, key: null, signInId: null, previous: null }
  const account = await getAccount()
  expect(await fetchTools(account, { ...list, url })).toMatchObject({
    tools: [{ name: 'saved_key' }, {}],
  })
  const inHeader = { ...list, url, auth: 'header', authParam: 'X-Key' }
  expect(await fetchTools(account, inHeader)).toMatchObject({ kind: 'auth' })
  expect(await fetchTools(account, { ...list, url: elsewhere })).toMatchObject({
    kind: 'auth',
    signIn: true,
  })
})

test('a server that took everybody when it was saved is signed in to once it asks for that', async () => {
  const { url } = await startOpenServer()
  const { save, fetchTools, getAccount } = await openCard()
  const def = { ...notesDraft, mcp_server_url: url, mcp_server_auth: 'none' }
  const { ref } = expectSaved(await save({ type: 'mcp', def }))
  const list = { url, ref, auth: 'none', authParam: null, key: null, signInId: null }
  expect(await fetchTools(await getAccount(), { ...list, previous: null })).toMatchObject({
    kind: 'auth',
    signIn: true,
  })
})

test('a sign-in of a card serves the server and the account that it was made for', async () => {
  const { url } = await startOpenServer()
  const { signIn, save, fetchTools, getAccount, showMainWindow } = await openCard()
  const { signInId } = Object(await signIn(await getAccount(), { url, name: 'Notes' }))
  expect(showMainWindow).toHaveBeenCalledOnce()
  const account = await getAccount()
  const list = { url, auth: 'oauth', authParam: null, key: null, ref: null, previous: null }
  const elsewhere = url.replace('127.0.0.1', 'localhost')
  expect(await fetchTools(account, { ...list, url: elsewhere, signInId })).toMatchObject(EXPIRED)
  expect(await fetchTools({ ...account, owner: 'bob' }, { ...list, signInId })).toMatchObject(
    EXPIRED,
  )
  expect(await fetchTools(account, { ...list, signInId: 'unknown' })).toMatchObject(EXPIRED)
  expect(await save({ type: 'mcp', def: notesDraft, signInId })).toEqual(EXPIRED)
  expect(await save({ type: 'api', def: { ...todoDraft, api_base_url: url }, signInId })).toEqual(
    EXPIRED,
  )
})

test('a new sign-in cancels the one before', async () => {
  const { url, instead } = await startOpenServer()
  const { signIn, cancelSignIn, getAccount } = await openCard()
  instead.set('/mcp', () => {})
  const account = await getAccount()
  const first = signIn(account, { url, name: 'Notes' })
  const second = signIn(account, { url, name: 'Notes' })
  const cancelled = { ok: false, cancelled: true, error: 'the sign-in was cancelled' }
  expect(await first).toEqual(cancelled)
  cancelSignIn()
  expect(await second).toEqual(cancelled)
  instead.clear()
  expect(await signIn(account, { url, name: 'Notes' })).toMatchObject({ ok: true })
  expect(await signIn(account, { ref: 'mcp:gone' })).toEqual(GONE)
})

const expectSaved = (answer: object) => {
  expect(answer).toMatchObject({ ok: true, ref: expect.any(String) })
  return answer as SavedConnection
}
