import { oneLine } from '../../../shared/oneLine'
import { meaningfulTokens } from '../../windows/foregroundCheck'
import { detectExplicitSurface, type OnPlatform } from './clickSurface'
import { isMenuBarLabel } from './controls'
import { extractLikelyFileName } from './fileNames'
import { goalAbout, mayBeButton } from './goalAbout'

const IN_LAUNCHER_RE =
  / (?:(?:icon )?in the dock|from the dock|(?:icon )?(?:in|on) the taskbar|from the taskbar|(?:in|from) the start menu)\b/gi
const LOCATION_RE = /^(.+?) (?:in|on|of|inside|within|from) the (.*)$/i
const CONTAINER_RE =
  /\b(?:sidebar|dropdown|drop-down|menu|menubar|toolbar|ribbon|panel|pane|window|list|bar)\b/i

/** What users call some applications, apart from words such as "app". */
const KNOWN_APPS = new Map([
  ['google chrome', 'Google Chrome'],
  ['chrome', 'Google Chrome'],
  ['opera browser', 'Opera browser'],
  ['opera', 'Opera browser'],
  ['safari', 'Safari'],
  ['finder', 'Finder'],
  ['velmolink', 'VelmoLink'],
])

/** The name that a model looks for on the screen. Where it lies has a field of its own. */
export const normalizeAimClickTarget = (
  target?: string | null,
  userGoal?: string | null,
  { platform = process.platform }: OnPlatform = {},
) => {
  const text = oneLine(target)
  const goal = goalAbout(text, userGoal)
  const fileInGoal = extractLikelyFileName(goal)
  const isFile = fileInGoal !== null && mayMean(text, fileInGoal) && !mayBeButton(goal, text)
  const fileName = extractLikelyFileName(text) ?? (isFile ? fileInGoal : null)
  const name = fileName ?? stripLocationSuffix(stripLauncherSurface(text))
  return text && withSurfaceOf(goal, canonicalizeKnownApp(name) ?? name, platform)
}

/**
 * Whether a target may mean a file: "the report" means report.pdf, and "Print button" or "Downloads" do not. Only the
 * last word of the file's name counts, as a "Send" before it may be no part of it.
 */
const mayMean = (target: string, fileName: string) => {
  const words = meaningfulTokens(`${fileName.split(' ').at(-1)} file document`)
  const named = meaningfulTokens(target)
  const isNamed = named.length > 0 && named.every((word) => words.includes(word))
  return isNamed && !isMenuBarLabel(target)
}

const stripLauncherSurface = (text: string) => text.replace(IN_LAUNCHER_RE, '')

/** The place goes only where it is a part of a window: "New chat button in VelmoLink" stays whole. */
const stripLocationSuffix = (text: string) => {
  const [, head, place = ''] = LOCATION_RE.exec(text) ?? []
  return head && CONTAINER_RE.test(place) ? head : text
}

export const canonicalizeKnownApp = (text: string) => {
  const name = text.replace(/\b(?:icon|app|application)\b/gi, '')
  return KNOWN_APPS.get(oneLine(name).toLowerCase())
}

/** The place of applications that the goal names, said as the aim's model knows it. */
const withSurfaceOf = (goal: string, name: string, platform: string) => {
  const surface = detectExplicitSurface(goal)
  if (surface === 'taskbar') return `${name} icon on the taskbar`
  if (surface === 'start-menu') return `${name} in the Start menu`
  return surface === 'dock' && platform === 'darwin' ? `${name} icon in the dock` : name
}
