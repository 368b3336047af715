import { type OverlayRunState, TURN_STATES } from '../../../shared/records/overlayRunState'

export type TurnDetails = Partial<
  Pick<OverlayRunState, 'stopHotkey' | 'endsOnInput' | 'resumeAt' | 'timeoutMs' | 'composing'>
>
const OF_NOBODY = { resumeAt: null, timeoutMs: null, composing: false }

export const NO_RUN: OverlayRunState = {
  turn: 'idle',
  active: false,
  stopHotkey: null,
  ...OF_NOBODY,
  said: null,
}

/** What the overlay shows next. It says only what is true in that turn. */
export const nextRunState = (
  { said }: Pick<OverlayRunState, 'said'>,
  turn: OverlayRunState['turn'],
  {
    stopHotkey = null,
    endsOnInput,
    resumeAt = null,
    timeoutMs = null,
    composing = false,
  }: TurnDetails,
): OverlayRunState => {
  if (!TURN_STATES.includes(turn)) throw new Error(`overlay: unknown turn state "${turn}"`)
  if (turn === 'idle') return NO_RUN
  const ofUser = turn === 'human' ? { resumeAt, timeoutMs, composing } : OF_NOBODY
  return { turn, active: true, ...ofUser, stopHotkey, ...(endsOnInput && { endsOnInput }), said }
}
