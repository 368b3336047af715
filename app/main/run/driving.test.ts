import { afterEach, expect, test, vi } from 'vitest'
import type { BrowserWindow } from '../platform/browserWindows'
import { createDriving } from './driving'

vi.useFakeTimers()
afterEach(() => vi.useRealTimers())

test('the main window is out of sight also where the window manager minimizes none', async () => {
  const nothing = () => {}
  let isVisible = true
  const window: Partial<BrowserWindow> = {
    isDestroyed: () => false,
    isVisible: () => isVisible,
    isMinimized: () => false,
    minimize: nothing,
    hide: () => {
      isVisible = false
    },
  }
  const driving = createDriving({
    runState: {
      setRunActive: nothing,
      letWrite: nothing,
      driveMode: () => 'cua',
      isTakenOver: () => false,
    },
    turn: { state: () => 'ai', wait: async (ms) => void vi.advanceTimersByTime(ms) },
    writing: { hasJustAsked: () => false, isUnfinished: () => false },
    mainWindow: { get: () => window as BrowserWindow, bringBack: nothing },
    pages: { tell: nothing },
    settleScreen: async () => {},
    overlay: { showInactive: nothing, isShown: () => true, hide: nothing },
    ownFiles: { hold: nothing, letGo: nothing },
    debug: nothing,
  })
  await driving.begin()
  expect(isVisible).toBe(false)
})
