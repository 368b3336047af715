import { changeTexts } from '../../shared/changeTexts'
import type { DesktopAgent } from '../../shared/ipc'

/**
 * Marks that belong to the sign before them. The time to draw one sign grows with the square of their number: some
 * thousands take the window away. Unicode, too, calls no more than 30 in a row safe, and no language needs as many.
 */
const ENDLESS_SIGN =
  /([\p{M}\p{Emoji_Modifier}\u0E33\u0EB3]{30})[\p{M}\p{Emoji_Modifier}\u0E33\u0EB3]+/gu

export const drawable = (text: string) => text.replace(ENDLESS_SIGN, '$1')

/** The main process, of whose texts each can be drawn, whoever wrote it. A page hears of all that it shows from here. */
export const withDrawableTexts = ({ invoke, on }: DesktopAgent): DesktopAgent => ({
  invoke: async (...request) => changeTexts(await invoke(...request), drawable),
  on: (channel, listener) => on(channel, (payload) => listener(changeTexts(payload, drawable))),
})
