import { lookUp } from '../../shared/lookUp'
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

type Details = Partial<Pick<OverlayRunState, 'stopHotkey' | 'timeoutMs' | 'composing'>>

/** What the window shows in a turn. While the agent may act, clicks go through all of it. */
export const controlsFor = (
  turn: Turn,
  { stopHotkey, timeoutMs, composing = false }: Details = {},
) => ({
  chip: lookUp(CHIP, turn) ?? CHIP.idle,
  mascot: lookUp(MASCOT, turn) ?? MASCOT.idle,
  stop: turn === 'ai' || turn === 'human',
  hide: turn === 'idle',
  aiStrip: turn === 'ai',
  stopKey: stopHotkey ?? '',
  stopHint: turn === 'ai' && Boolean(stopHotkey),
  stoppingStrip: turn === 'stopping',
  humanPanel: turn === 'human',
  humanSub: turn === 'human' ? waitText(timeoutMs ?? 0, composing) : null,
  clearStatus: turn === 'idle',
})

/** What the user's input does in the agent's turn. */
export const inputText = ({ endsOnInput }: Pick<OverlayRunState, 'endsOnInput'>) =>
  endsOnInput ? 'Move or type to stop' : 'Move or type to take over'

/** What the agent waits for in the user's turn. */
const waitText = (timeoutMs: number, composing: boolean) =>
  composing
    ? "You're writing to Velmo - it waits for you to send"
    : `Resumes ${Math.round(timeoutMs / 1000)}s after you stop`

/** The length of the countdown's whole ring. */
const RING_CIRCUMFERENCE = 94.2

/** How much of the ring is gone, and the seconds in it. Null where nothing counts down. */
export const ringFrame = (resumeAt: number | null, timeoutMs: number | null, now: number) => {
  if (!resumeAt || !timeoutMs) return null
  const left = Math.max(0, resumeAt - now)
  return {
    dashOffset: String(RING_CIRCUMFERENCE * (1 - left / timeoutMs)),
    text: String(Math.ceil(left / 1000)),
  }
}

/** What happens now, with how long it should still take, or has taken. */
export const statusLine = (text: string, etaSeconds: number, elapsedSeconds: number) => {
  if (!text) return ''
  const left = etaSeconds - elapsedSeconds
  if (left > 0) return `${text}  ·  ~${left}s`
  return elapsedSeconds > 0 ? `${text}  ·  ${elapsedSeconds}s` : text
}

/** What a plan says of its run: whether its last phase is over, and how Velmo looks then. */
export const planOutcome = (
  plan: Pick<Plan, 'status'> | null,
): { clearStatus: boolean; mascot: MascotState | null } => {
  if (plan?.status === 'done') return { clearStatus: true, mascot: 'done' }
  if (plan?.status === 'blocked') return { clearStatus: true, mascot: 'needs-attention' }
  return { clearStatus: !plan, mascot: null }
}
