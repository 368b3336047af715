import { matchesExpected } from '../../windows/foregroundCheck'
import type { ActionCtx, Chat } from './actionCtx'
import { createSeeForeground, noteForeground, type Seen } from './foreground'
import { createPlaceLaunched } from './placeLaunched'
import type { LaunchVerdict } from './result'

/** Sees to it that an application which has just been started is in front. */
export const createPollLaunchForeground = (ctx: ActionCtx) => {
  const { windowManager, debug, platform } = ctx
  const { lookAgain, seeForeground } = createSeeForeground(ctx)
  const placeLaunched = createPlaceLaunched(ctx)

  /** Into the full-screen space that the application may have for itself. */
  const followMacApp = async (expected: string): Promise<Seen | null> => {
    const running = await windowManager.macFindRunningApp(expected)
    if (!running) return null
    await windowManager.macActivateApp(running)
    const frontmostApp = (await windowManager.macFrontmostApp()) ?? ''
    const matched = matchesExpected(expected, frontmostApp, '')
    debug('launch.foregroundRetry', { expected, frontmostApp, matched })
    return matched ? { method: 'native', matched, frontmostApp } : null
  }

  /** Another application in front is a finding, no failure. Null when the screen could not be captured. */
  return async (chat: Chat, expected: string): Promise<LaunchVerdict | null> => {
    const capture = await lookAgain(chat)
    if (!capture) return null
    const seen = await seeForeground('launch', { expected, capture, appOnly: true })
    const followed = platform === 'darwin' && !seen.matched ? await followMacApp(expected) : null
    const found = followed ?? seen
    await noteForeground(chat, expected, found)
    const { method, matched, frontmostApp } = found
    const moved = matched ? await placeLaunched(expected, 'maximizeForegroundApp') : false
    return { matched, frontmostApp: frontmostApp || null, method, moved }
  }
}
