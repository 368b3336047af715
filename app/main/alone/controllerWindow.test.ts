import { expect, test, vi } from 'vitest'
import { restoreControllerAfterRun } from './controllerWindow'

test.each([
  { platform: 'win32', activated: [7, { hwnd: 0x1234 }] },
  { platform: 'darwin', activated: ['/Applications/VelmoLink.app'] },
])('a window of $platform comes back by the operations of a script', async (row) => {
  const { platform, activated } = row
  const activate = vi.fn(() => {
    throw new Error('refused')
  })
  const debug = vi.fn()
  const win = {
    ...{ isDestroyed: () => false, isMinimized: () => false, show: () => {}, focus: () => {} },
    getNativeWindowHandle: () => Buffer.from('3412000000000000', 'hex'),
  }
  restoreControllerAfterRun({
    win: win as never,
    app: {},
    platform,
    windowManager: { activate, macActivateBundle: activate },
    debug,
    execPath: '/Applications/VelmoLink.app/Contents/MacOS/VelmoLink',
    pid: 7,
  })
  expect(activate.mock.calls).toEqual([activated])
  await vi.waitFor(() =>
    expect(debug.mock.calls).toEqual([['controller.foregroundFailed', { error: 'refused' }]]),
  )
})
