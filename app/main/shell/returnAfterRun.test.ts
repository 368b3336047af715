import { expect, test, vi } from 'vitest'
import { rememberingPlatform } from '../../testing/fakeSystem/rememberingPlatform'
import { waitUntil } from '../../testing/waitUntil'
import { createReturnAfterRun } from './returnAfterRun'
import { createWindowMoments } from './windowMoments'

const endRun = (isUserAtWork: boolean) => {
  const { app } = rememberingPlatform().platform
  const raise = vi.fn()
  const run = { isDriving: false }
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
    raise,
  })({ isUserAtWork })
  return { app, getSystemIdleTime, run, raise, returned }
}

test('after a run the window comes back at once, unless its user is at work elsewhere', async () => {
  expect(endRun(false).raise).toHaveBeenCalledOnce()
  const { getSystemIdleTime, raise, returned } = endRun(true)
  await waitUntil('it looks again', () => getSystemIdleTime.mock.calls.length > 1)
  expect(raise).not.toHaveBeenCalled()
  getSystemIdleTime.mockReturnValue(5)
  await returned
  expect(raise).toHaveBeenCalledOnce()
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
