import { expect, test, vi } from 'vitest'
import { rememberingPlatform } from '../../testing/fakeSystem/rememberingPlatform'
import { waitUntil } from '../../testing/waitUntil'
import { createReturnAfterRun } from './returnAfterRun'
import { createWindowMoments } from './windowMoments'

const endRun = (isUserAtWork: boolean) => {
  const { app } = rememberingPlatform().platform
  const raise = vi.fn()
  const run = { isDriving: false }
  const closeMenu = vi.fn(async () => expect(raise).not.toHaveBeenCalled())
  const getSystemIdleTime = vi.fn(() => 0)
  const returned = createReturnAfterRun({
    app,
    moments: createWindowMoments({
      windowList: { openWindows: async () => [], activeWindow: async () => undefined },
      isOwnProcess: () => false,
      powerMonitor: { getSystemIdleTime },
      writing: { whenDone: async () => {} },
      isDriving: () => false,
    }),
    isDriving: () => run.isDriving,
    closeMenu,
    raise,
  })({ isUserAtWork })
  return { app, getSystemIdleTime, run, closeMenu, raise, returned }
}

test('after a run the window comes back at once, unless its user is at work elsewhere', async () => {
  const atOnce = endRun(false)
  await atOnce.returned
  expect(atOnce.closeMenu).toHaveBeenCalledOnce()
  expect(atOnce.raise).toHaveBeenCalledOnce()
  const { getSystemIdleTime, closeMenu, raise, returned } = endRun(true)
  await waitUntil('it looks again', () => getSystemIdleTime.mock.calls.length > 1)
  expect(raise).not.toHaveBeenCalled()
  getSystemIdleTime.mockReturnValue(5)
  await returned
  expect(raise).toHaveBeenCalledOnce()
  // An open menu may be their own.
  expect(closeMenu).not.toHaveBeenCalled()
})

test.each([
  { what: 'the user has come back by themselves', change: 'focus' },
  { what: 'the next run has begun', change: 'run' },
])('the window stays where it is once $what', async ({ change }) => {
  const { app, getSystemIdleTime, run, raise, returned } = endRun(true)
  if (change === 'focus') app.emit('browser-window-focus')
  else run.isDriving = true
  getSystemIdleTime.mockReturnValue(5)
  await returned
  expect(raise).not.toHaveBeenCalled()
})
