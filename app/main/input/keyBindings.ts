import { lookUp } from '../../shared/lookUp'

/** A key with the modifiers held meanwhile, as a "keyTap" action has them. */
type KeyChord = { key: string; modifiers?: string[] }

const WINDOWS = {
  // The start menu. The Windows key alone would be a modifier without a key.
  openLauncher: { key: 'escape', modifiers: ['control'] },
  showDesktop: { key: 'd', modifiers: ['command'] },
  minimize: { key: 'down', modifiers: ['command'] },
  maximize: { key: 'up', modifiers: ['command'] },
  close: { key: 'f4', modifiers: ['alt'] },
  newTab: { key: 't', modifiers: ['control'] },
  addressBar: { key: 'l', modifiers: ['control'] },
  submit: { key: 'enter' },
}

export type KeyBindings = Partial<Record<keyof typeof WINDOWS, KeyChord>>

/** No chord shows the desktop, maximizes or closes a window in every application there. */
const MACOS: KeyBindings = {
  openLauncher: { key: 'space', modifiers: ['command'] },
  minimize: { key: 'm', modifiers: ['command'] },
  newTab: { key: 't', modifiers: ['command'] },
  addressBar: { key: 'l', modifiers: ['command'] },
  submit: { key: 'enter' },
}

export const PLATFORM_BINDINGS: Partial<Record<string, KeyBindings>> = {
  win32: WINDOWS,
  darwin: MACOS,
}

/** What the desktop's own operations are bound to. Linux desktops do not agree on any of it. */
export const platformBindings = (platform: string = process.platform) =>
  lookUp(PLATFORM_BINDINGS, platform)
