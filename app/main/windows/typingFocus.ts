import { matchesExpected } from './foregroundCheck'

/**
 * What comes before typing: nothing, `focusWindow` with the intended application, or `focusForegroundApp`.
 * The keys should reach what is intended.
 */
type TypingFocusPlan =
  { mode: 'keep' | 'named'; intended: string } | { mode: 'foreground'; intended: null }
type Situation = {
  /** The window in front: its program, or else its title, and whether it is our own. */
  beforeLabel?: string | null
  beforeTitle?: string | null
  beforeOurs?: boolean
  /** The application that the run works in. */
  focusApp?: string | null
}

/** Leaves a window alone that has the keys: activated again, some close what the user had open in them. */
export const planTypingFocus = ({
  beforeLabel,
  beforeTitle,
  beforeOurs = false,
  focusApp,
}: Situation = {}): TypingFocusPlan => {
  const present = beforeOurs ? null : beforeLabel
  if (focusApp) {
    const isThere = Boolean(present) && matchesExpected(focusApp, present, beforeTitle)
    return { mode: isThere ? 'keep' : 'named', intended: focusApp }
  }
  return present ? { mode: 'keep', intended: present } : { mode: 'foreground', intended: null }
}
