import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BrowserWindow } from '../platform/browserWindows'
import { createDriving } from './driving'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const nothing = () => {}

/** Begins a run whose main window is in its way. Its user may write on after they have asked for the run. */
const beginRun = async ({ canMinimize = true, writesOn = false } = {}) => {
  let isVisible = true
  let isMinimized = false
  let turn: 'ai' | 'human' = 'ai'
  const window: Partial<BrowserWindow> = {
    isDestroyed: () => false,
    isVisible: () => isVisible,
    isMinimized: () => isMinimized,
    minimize: () => {
      isMinimized = canMinimize
    },
    hide: () => {
      isVisible = false
    },
  }
  const driving = createDriving({
    runState: {
      setRunActive: nothing,
      letWrite: () => {
        turn = 'human'
      },
      driveMode: () => 'cua',
      isUserAtWork: () => false,
    },
    turn: { state: () => turn, wait: async (ms) => void vi.advanceTimersByTime(ms) },
    writing: { hasJustAsked: () => true, isUnfinished: () => writesOn },
    mainWindow: { get: () => window as BrowserWindow, bringBack: nothing },
    pages: { tell: nothing },
    settleScreen: async () => {},
    overlay: { showInactive: nothing, isShown: () => true, hide: nothing },
    ownFiles: { hold: nothing, letGo: nothing },
    debug: nothing,
  })
  await driving.begin()
  return { isVisible, isMinimized }
}

test.each([
  { what: 'is minimized', how: {}, is: { isVisible: true, isMinimized: true } },
  {
    what: 'is hidden where the window manager minimizes none',
    how: { canMinimize: false },
    is: { isVisible: false, isMinimized: false },
  },
  {
    what: 'stays for a user who writes on as soon as they have run a plan',
    how: { writesOn: true },
    is: { isVisible: true, isMinimized: false },
  },
])('as a run begins, the main window $what', async ({ how, is }) => {
  expect(await beginRun(how)).toEqual(is)
})
