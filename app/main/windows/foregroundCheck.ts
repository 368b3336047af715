import type { WindowListOptions } from '../platform/desktop'

/** For every look at the windows. On macOS anything else would ask the user, and may wait for the answer. */
export const GET_WINDOWS_OPTIONS: WindowListOptions = { accessibilityPermission: false }

/** They say nothing about which application is meant. */
export const NOISE_WORDS = [
  ...['the', 'a', 'an', 'of', 'and', 'icon', 'app', 'apps', 'application', 'button', 'window'],
  ...['tab', 'menu', 'in', 'on', 'from', 'to', 'into', 'open', 'opened', 'launch', 'click'],
  ...['start', 'taskbar', 'dock', 'tray', 'desktop', 'new'],
]

type MaybeText = string | null | undefined

/** The words by which a name and a window are compared. */
export const meaningfulTokens = (text: MaybeText) =>
  (text ?? '')
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter((word) => word && !NOISE_WORDS.includes(word))

/** How many different words of the name are in the text as well. */
export const countSharedWords = (name: MaybeText, text: MaybeText) => {
  const present = meaningfulTokens(text)
  return new Set(meaningfulTokens(name).filter((word) => present.includes(word))).size
}

/** Whether the name can mean the window. With an empty title only the program's name counts. */
export const matchesExpected = (expected: MaybeText, frontmostApp: MaybeText, title: MaybeText) =>
  countSharedWords(expected, `${frontmostApp ?? ''} ${title ?? ''}`) > 0

/** The one whose text has most words of the name, the first of equals. */
export const findBestMatch = <Candidate>(
  name: string,
  candidates: Candidate[],
  wordsOf: (candidate: Candidate) => string,
) => {
  let best: Candidate | null = null
  let most = 0
  for (const candidate of candidates) {
    const shared = countSharedWords(name, wordsOf(candidate))
    if (shared > most) [best, most] = [candidate, shared]
  }
  return best
}
