import { expect, test, vi } from 'vitest'
import { createStopHotkey } from './stopHotkey'

test.each([
  { platform: 'darwin', chord: 'Command+Escape', label: '⌘ Esc' },
  { platform: 'win32', chord: 'Control+Alt+Escape', label: 'Ctrl+Alt+Esc' },
  { platform: 'linux', chord: 'Control+Alt+Escape', label: 'Ctrl+Alt+Esc' },
] as const)('on $platform it holds $chord once it gets it', ({ platform, chord, label }) => {
  const shortcuts = { register: vi.fn(() => true), unregister: vi.fn() }
  const [onStop, debug] = [vi.fn(), vi.fn()]
  const hotkey = createStopHotkey({ onStop, debug, platform, shortcuts })
  expect(hotkey.label).toBe(label)

  // Another program has the chord at first.
  shortcuts.register.mockReturnValueOnce(false)
  expect(hotkey.arm()).toBe(false)
  expect(debug.mock.calls).toEqual([['stopHotkey.registerFailed', { accelerator: chord }]])
  hotkey.disarm()
  expect(shortcuts.unregister).not.toHaveBeenCalled()

  expect([hotkey.arm(), hotkey.arm()]).toEqual([true, true])
  expect(shortcuts.register.mock.calls).toEqual(Array(2).fill([chord, onStop]))
  hotkey.disarm()
  hotkey.disarm()
  expect(shortcuts.unregister.mock.calls).toEqual([[chord]])
})
