import type { OverlayRunState } from '../../shared/records/overlayRunState'
import type { Plan } from '../../shared/records/plan'
import type { MascotState } from '../look/mascot'

type Turn = OverlayRunState['turn']
type Chip = { text: string; tone: string }

const CHIP: Record<Turn, Chip> = {
  idle: { text: 'idle', tone: 'dim' },
  ai: { text: 'working', tone: 'warning' },
  human: { text: 'paused', tone: 'success' },
  stopping: { text: 'stopping…', tone: 'error' },
}
const MASCOT: Record<Turn, MascotState> = {
  idle: 'idle',
  ai: 'working',
  human: 'idle',
  stopping: 'working',
}

/** What the window shows in a turn. While the agent may act, clicks go through all of it. */
export const controlsFor = ({
  turn,
  stopHotkey,
  timeoutMs,
  composing,
}: Pick<OverlayRunState, 'turn' | 'stopHotkey' | 'timeoutMs' | 'composing'>) => ({
  chip: CHIP[turn],
  mascot: MASCOT[turn],
  stop: turn === 'ai' || turn === 'human',
  hide: turn === 'idle',
  aiStrip: turn === 'ai',
  stopKey: stopHotkey ?? '',
  stoppingStrip: turn === 'stopping',
  humanPanel: turn === 'human',
  humanSub: composing
    ? "You're writing to Velmo - it waits for you to send"
    : `Resumes ${Math.round((timeoutMs ?? 0) / 1000)}s after you stop`,
})

/** The length of the countdown's whole ring. */
const RING_CIRCUMFERENCE = 94.2

/** How much of the ring is gone, and the seconds in it. Null where nothing counts down. */
export const ringFrame = (
  { resumeAt, timeoutMs }: Pick<OverlayRunState, 'resumeAt' | 'timeoutMs'>,
  now: number,
) => {
  if (!resumeAt || !timeoutMs) return null
  const left = Math.max(0, resumeAt - now)
  return {
    dashOffset: RING_CIRCUMFERENCE * (1 - left / timeoutMs),
    text: `${Math.ceil(left / 1000)}`,
  }
}

/** What happens now, with how long it should still take, or has taken. */
export const statusLine = (text: string, etaSeconds: number, elapsedSeconds: number) => {
  const left = etaSeconds - elapsedSeconds
  if (left > 0) return `${text}  ·  ~${left}s`
  return elapsedSeconds > 0 ? `${text}  ·  ${elapsedSeconds}s` : text
}

/** What a plan says of its run: whether it is over, and how Velmo looks then. */
export const planOutcome = (
  plan: Pick<Plan, 'status'> | null,
): { isOver: boolean; mascot?: MascotState } => {
  if (plan?.status === 'done') return { isOver: true, mascot: 'done' }
  if (plan?.status === 'blocked') return { isOver: true, mascot: 'needs-attention' }
  return { isOver: plan === null }
}
