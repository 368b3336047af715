import { expect, test, vi } from 'vitest'
import { failure, recordingExec } from '../../testing/fakeSystem/recordingExec'
import {
  createInputGuards,
  elevatedWindowError,
  outranksUs,
  ownUninstallerError,
} from './inputGuards'
import type { ActiveWindow } from './windowList'

const taskManager = { id: 4, pid: 40, frontmostApp: 'Task Manager', title: 'Task Manager' }
const title = 'Administrator: Windows PowerShell'
const powerShell = {
  id: 5,
  pid: 50,
  owner: 'Windows PowerShell',
  title,
  path: '',
  bounds: {},
  minimized: false,
}
type Options = Partial<Parameters<typeof createInputGuards>[0]> & { front?: ActiveWindow | null }
const createGuards = ({ front = taskManager, ...options }: Options = {}) =>
  createInputGuards({
    windows: { nativeActiveWindow: async () => front, listOpenWindows: async () => [powerShell] },
    exec: recordingExec().exec,
    outranks: () => true,
    platform: 'win32',
    ...options,
  })

test.each([
  { code: null, outranks: false },
  { code: 'EPERM', outranks: true },
  { code: 'ESRCH', outranks: false },
])('a process that answers a null signal with $code', ({ code, outranks }) => {
  const kill = vi.spyOn(process, 'kill').mockImplementation(() => {
    if (code) throw Object.assign(new Error(code), { code })
    return true
  })
  expect(outranksUs(40)).toBe(outranks)
  expect(kill.mock.calls).toEqual([[40, 0]])
  kill.mockRestore()
})

const found = { app: 'Task Manager', title: 'Task Manager' }
test.each([
  { why: 'the window in front', options: {}, told: found },
  {
    why: 'the window that would not come forward',
    options: { front: null },
    focusApp: 'PowerShell',
    told: { app: 'Windows PowerShell', title },
  },
  { why: 'a wanted window that is not open', options: {}, focusApp: 'Notes', told: found },
  { why: 'windows with our rights', options: { outranks: () => false }, told: null },
  { why: 'macOS', options: { platform: 'darwin' }, told: null },
])('elevated: $why', async ({ options, focusApp, told }) => {
  expect(await createGuards(options).elevatedInputTarget({ focusApp })).toEqual(told)
})

test.each([
  { title: 'VelmoLink Uninstall', guarded: true },
  { title: ' velmo link Dev\nuninstall ', guarded: true },
  { title: 'VelmoLinked Uninstall', guarded: false },
  { title: 'How to uninstall VelmoLink - Google Chrome', guarded: false },
  { title: 'Notepad++ Uninstall', guarded: false },
  { title: 'VelmoLink Uninstall', guarded: false, platform: 'darwin' },
])('"$title" is our uninstaller: $guarded', async ({ title, guarded, platform = 'win32' }) => {
  const front = { ...taskManager, frontmostApp: 'Un_A', title }
  const told = await createGuards({ front, platform }).ownUninstallerInFront()
  expect(told).toEqual(guarded ? { app: 'Un_A', title } : null)
})

test('the model is told which window held its input back', () => {
  expect(elevatedWindowError({ app: 'Task Manager', title: '' })).toMatch(
    /^"Task Manager" runs as Administrator, .* NOT executed.* requestUserAction /,
  )
  expect(ownUninstallerError({ app: '', title: 'VelmoLink Uninstall' })).toMatch(
    /^"VelmoLink Uninstall" is VelmoLink's own uninstaller .* NOT executed.* focusWindow /,
  )
})

const session = (uid: number, holder?: number) =>
  `{"kCGSSessionOnConsoleKey"=Yes,${holder ? `"kCGSSessionSecureInputPID"=${holder},` : ''}"kCGSSessionUserIDKey"=${uid}}`
test.each([
  { why: 'the own session', sessions: [session(501, 4242)], holder: 4242 },
  { why: 'no holder', sessions: [session(501)], holder: null },
  { why: 'another user holds it', sessions: [session(5010, 777), session(501)], holder: null },
  { why: 'both hold it', sessions: [session(502, 777), session(501, 88)], holder: 88 },
])('secure input: $why', async ({ sessions, holder }) => {
  const stdout = `+-o Root\n    {\n      "IOConsoleUsers" = (${sessions.join(',')})\n    }`
  const { exec, commands } = recordingExec({ stdout })
  expect(await createGuards({ exec, uid: 501 }).secureInputPid()).toBe(holder)
  expect(commands).toEqual([['ioreg', '-l', '-w', '0', '-d', '1']])
})

test('a registry that cannot be read does not mean that nobody holds secure input', async () => {
  const { exec } = recordingExec(failure('spawn ioreg ENOENT', 'ENOENT'))
  const reading = createGuards({ exec }).secureInputPid()
  await expect(reading).rejects.toThrow('ioreg failed: spawn ioreg ENOENT')
})
