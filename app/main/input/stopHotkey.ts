import type { GlobalShortcut } from '../platform/desktop'
import type { Debug } from '../state/debugLog'

type Dependencies = {
  onStop: () => void
  debug: Debug
  platform?: NodeJS.Platform
  shortcuts: GlobalShortcut
}

export type StopHotkey = ReturnType<typeof createStopHotkey>

/** The one chord that stops the agent from anywhere: a button could be clicked by the agent itself. */
export const createStopHotkey = ({
  onStop,
  debug,
  platform = process.platform,
  shortcuts,
}: Dependencies) => {
  const accelerator = acceleratorFor(platform)
  let held = false

  /** Answers whether the chord works now: another program may have it. */
  const arm = () => {
    if (held) return true
    held = shortcuts.register(accelerator, onStop)
    if (!held) debug('stopHotkey.registerFailed', { accelerator })
    return held
  }
  const disarm = () => {
    if (held) shortcuts.unregister(accelerator)
    held = false
  }
  return { label: labelFor(platform), arm, disarm }
}

/** Windows keeps Control+Escape for its Start menu. */
export const acceleratorFor = (platform: string) =>
  platform === 'darwin' ? 'Command+Escape' : 'Control+Alt+Escape'
export const labelFor = (platform: NodeJS.Platform) =>
  platform === 'darwin' ? '⌘ Esc' : 'Ctrl+Alt+Esc'

/** Whether a tap of the agent would be the chord. The names are those that synthetic input takes. */
export const isStopChord = (key: string, modifiers: string[] = [], platform: string) => {
  const pressed = [key, ...modifiers.map((name) => name.replace(/^(left|right)_/, ''))]
  return acceleratorFor(platform)
    .toLowerCase()
    .split('+')
    .every((name) => pressed.includes(name))
}
