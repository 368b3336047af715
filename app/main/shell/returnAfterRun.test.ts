import { expect, test, vi } from 'vitest'
import { rememberingPlatform } from '../../testing/fakeSystem/rememberingPlatform'
import { waitUntil } from '../../testing/waitUntil'
import { createReturnAfterRun } from './returnAfterRun'

const endRun = (isUserAtWork: boolean) => {
  const { app } = rememberingPlatform().platform
  const user = { idleSeconds: 0 }
  const raise = vi.fn()
  const run = { isDriving: false }
  const getSystemIdleTime = vi.fn(() => user.idleSeconds)
  const returned = createReturnAfterRun({
    app,
    powerMonitor: { getSystemIdleTime, getSystemIdleState: () => 'active', on: () => {} },
    isDriving: () => run.isDriving,
    raise,
  })({ isUserAtWork })
  const isAskedAgain = () => {
    const before = getSystemIdleTime.mock.calls.length
    return waitUntil('it looks again', () => getSystemIdleTime.mock.calls.length > before)
  }
  return { app, user, run, raise, returned, isAskedAgain }
}

test('after a run the window comes back at once, unless its user is at work elsewhere', async () => {
  expect(endRun(false).raise).toHaveBeenCalledOnce()
  const { user, raise, returned, isAskedAgain } = endRun(true)
  await isAskedAgain()
  expect(raise).not.toHaveBeenCalled()
  user.idleSeconds = 5
  await returned
  expect(raise).toHaveBeenCalledOnce()
})

test.each([
  { what: 'the user has come back by themselves', change: 'focus' },
  { what: 'the next run has begun', change: 'run' },
])('the window stays where it is once $what', async ({ change }) => {
  const { app, user, run, raise, returned } = endRun(true)
  if (change === 'focus') app.emit('browser-window-focus')
  else run.isDriving = true
  user.idleSeconds = 5
  await returned
  expect(raise).not.toHaveBeenCalled()
})
