import { type OverlayRunState, TURN_STATES } from '../../../shared/records/overlayRunState'

export type TurnDetails = Partial<
  Pick<OverlayRunState, 'stopHotkey' | 'resumeAt' | 'timeoutMs' | 'composing'>
>
const NO_DETAILS = { stopHotkey: null, resumeAt: null, timeoutMs: null, composing: false }

export const NO_RUN: OverlayRunState = { turn: 'idle', active: false, ...NO_DETAILS, said: null }

/** What the overlay shows next. It says only what is true in that turn. */
export const nextRunState = (
  { said }: Pick<OverlayRunState, 'said'>,
  turn: OverlayRunState['turn'],
  { stopHotkey = null, ...details }: TurnDetails,
): OverlayRunState => {
  if (!TURN_STATES.includes(turn)) throw new Error(`overlay: unknown turn state "${turn}"`)
  if (turn === 'idle') return NO_RUN
  const ofUser = turn === 'human' ? details : {}
  return { turn, active: true, ...NO_DETAILS, ...ofUser, stopHotkey, said }
}
