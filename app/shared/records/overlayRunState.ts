export const TURN_STATES = ['idle', 'ai', 'human', 'stopping'] as const

/** What the overlay shows of a run. */
export type OverlayRunState = {
  /** After a Stop it is "stopping" until the run has paused. */
  turn: (typeof TURN_STATES)[number]
  /** Whether a run has the desktop. */
  active: boolean
  /** The keys that stop the run. Null while they do not. */
  stopHotkey: string | null
  /** The user's first input ends the run, which cannot wait for them and go on. */
  endsOnInput?: boolean
  /** When the user's turn ends by itself, and how long they have to be quiet for it. */
  resumeAt: number | null
  timeoutMs: number | null
  /** The run waits, since the user is writing to it. */
  composing: boolean
  /** What the run has told the user last. */
  said: string | null
}

/** A drag of the overlay, in the page's pixels since its start. */
export type OverlayMove = { phase: 'start' } | { phase: 'drag'; dx: number; dy: number }

/** A part of a page, in the page's pixels. */
export type PagePlace = { x: number; y: number; width: number; height: number }
