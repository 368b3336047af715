import type { ScheduleGate, ScheduleRow } from '../../shared/records/schedule'
import { SITE_NAME } from '../../shared/releaseChannels'
import type { TaskPlace } from '../projects/projectScope'
import { formatCountdown, formatScheduleMoment } from './moments'

type Words = { text: string; tone: 'success' | 'warning' | 'error' | 'dim' }

/** The state of a schedule in a word or two. */
export const scheduleRowPill = (
  { status, nextRunAt }: ScheduleRow,
  now = Date.now(),
): Words | null => {
  if (status !== 'scheduled') return PILLS[status]
  if (!nextRunAt) return null
  return { text: formatCountdown(Date.parse(nextRunAt) - now), tone: 'success' }
}
const PILLS: Record<Exclude<ScheduleRow['status'], 'scheduled'>, Words> = {
  running: { text: 'running', tone: 'warning' },
  paused: { text: 'paused', tone: 'error' },
  inactive: { text: 'off here', tone: 'dim' },
  ended: { text: 'ended', tone: 'dim' },
  retrying: { text: 'due', tone: 'warning' },
}

/** What keeps a schedule from running, or how its last run went. `hasCard` tells that a card is open in a chat. */
export const scheduleRowMeta = (
  row: ScheduleRow,
  hasCard = false,
  taskPlace: TaskPlace = null,
): Words => {
  if (row.status === 'paused') return pausedWords(row, taskPlace)
  if (row.status === 'retrying') {
    return { text: `due - ${awaitedWords(row.deferredGate, hasCard)}`, tone: 'dim' }
  }
  return lastRunWords(row)
}

const pausedWords = (
  { pausedReason, consecutiveFailures }: ScheduleRow,
  taskPlace: TaskPlace,
): Words => {
  if (pausedReason === 'task-missing') {
    return { text: taskPlace ? MISSED[taskPlace] : 'task no longer exists', tone: 'dim' }
  }
  if (pausedReason === 'task-rejected') {
    return { text: `✕ task not approved - edit it on ${SITE_NAME}`, tone: 'error' }
  }
  return { text: `✕ ${consecutiveFailures} failed runs - paused`, tone: 'error' }
}

const MISSED = {
  blocked: 'you have blocked its project',
  open: 'task is back - switch this off and on again',
}

const awaitedWords = (gate: ScheduleGate | null, hasCard: boolean) => {
  // The agent counts as busy until its card is answered.
  if (gate === 'agent-busy' && hasCard) return 'waiting for your answer in a chat'
  return (gate && AWAITED[gate]) ?? QUIET_MINUTE
}
const QUIET_MINUTE = 'starts after a minute with no mouse or keyboard use'
const AWAITED: Partial<Record<ScheduleGate, string>> = {
  'agent-busy': 'waiting for another run',
  'user-writing': 'waiting until you have sent or cleared what you are writing',
  'top-up': 'waiting for credits',
  'screen-locked': 'waiting for the screen to be unlocked',
  'task-review': "waiting for the task's review",
  'server-unreachable': `can't reach ${SITE_NAME}`,
  'key-locked': 'waiting for your keyring to be unlocked',
}

const lastRunWords = ({ lastResult }: ScheduleRow): Words => {
  if (!lastResult) return { text: 'no runs yet on this computer', tone: 'dim' }
  if (lastResult.class === 'success') {
    return { text: `✓ last run: ${formatScheduleMoment(lastResult.at)}`, tone: 'success' }
  }
  if (lastResult.class === 'failure') return { text: '✕ last run failed', tone: 'error' }
  const isWaiting = lastResult.class === 'attention'
  return { text: isWaiting ? 'last run needs attention' : 'last run stopped', tone: 'dim' }
}
