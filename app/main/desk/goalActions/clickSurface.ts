import { oneLine } from '../../../shared/oneLine'
import type { ClickSurface } from '../../input/inputAction'
import { meaningfulTokens } from '../../windows/foregroundCheck'
import { isPartOfWindow } from './controls'
import { namesFile } from './fileNames'
import { goalAbout } from './goalAbout'

const LAUNCH_INTENT_RE = /\b(?:open|launch|start|switch to|focus)\b/i
const LAUNCHER_RE =
  /\b(?:open|launch|start|switch to|focus|launcher|launchpad|taskbar|tray|dock|desktop|finder|(?:pinned|app) icon|windows button)\b/i
/** The word "desktop" alone may be a part of an application's name, or tell where a file is saved. */
const ON_DESKTOP_RE = /\b(?:on (?:(?:the|my) )?desktop|desktop (?:icon|shortcut))\b/i

export type OnPlatform = { platform?: string }

/** Where a target lies that is in no window, or null. An inferred surface is only where to look first. */
export const inferClickSurface = (
  named?: string | null,
  userGoal?: string | null,
  { platform = process.platform }: OnPlatform = {},
): { surface: ClickSurface; inferred: boolean } | null => {
  const target = oneLine(named)
  const goal = goalAbout(target, userGoal)
  const launcher = detectExplicitSurface(target) ?? detectExplicitSurface(goal)
  if (launcher) return { surface: launcher, inferred: false }
  if (saysOnDesktop(target)) return { surface: 'desktop', inferred: false }

  const both = `${target}, ${goal}`
  const isElsewhere = /\bdesktop\b/i.test(goal) || isPartOfWindow(target) || namesFile(both)
  if (!target || isElsewhere || !LAUNCH_INTENT_RE.test(both)) return null
  return { surface: platform === 'darwin' ? 'dock' : 'taskbar', inferred: true }
}

/** Whether a target under a goal may be an application to start or to switch to. */
export const isLikelyLauncherTarget = (target?: string | null, userGoal?: string | null) =>
  !isPartOfWindow(oneLine(target)) && LAUNCHER_RE.test(oneLine([target, userGoal].join('\n')))

/** The place of applications that a text names. */
export const detectExplicitSurface = (text: string): ClickSurface | null => {
  if (/\btaskbar\b/i.test(text)) return 'taskbar'
  if (/\bstart menu\b/i.test(text)) return 'start-menu'
  if (/\bdock\b/i.test(text)) return 'dock'
  return /\blaunchpad\b/i.test(text) ? 'start-menu' : null
}

export const saysOnDesktop = (target: string) => ON_DESKTOP_RE.test(target)

/** The goal alone may say so, right behind the name: "open the Recycle Bin on the desktop". */
export const isOnDesktop = (target: string, userGoal: string) => {
  const [before = '', ...after] = goalAbout(target, userGoal).split(ON_DESKTOP_RE)
  // The first word says what to do, as in "save on the desktop", and names nothing.
  const things = meaningfulTokens(before.replace(/^\S+/, '')).join(' ')
  const name = meaningfulTokens(target).join(' ')
  const isNamedThere = after.length > 0 && name !== '' && ` ${things}`.endsWith(` ${name}`)
  return isNamedThere || saysOnDesktop(target)
}
