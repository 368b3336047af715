import { effect, type ReadonlySignal } from '@preact/signals-core'
import type { LastResult, ScheduleRow } from '../../../shared/records/schedule'
import { findElements } from '../../elements'
import { formatScheduleMoment } from '../moments'

type Fact = { text: string; tone: 'success' | 'warning' | 'error' | 'dim' | '' }

type Dependencies = { row: ReadonlySignal<ScheduleRow | null> }

/** Tells how the schedule is doing while its dialog is open. A new one has nothing to tell. */
export const createFacts = ({ row }: Dependencies) => {
  const { scheduleFacts: strip, ...places } = findElements({
    scheduleFacts: HTMLElement,
    scheduleFactStatus: HTMLElement,
    scheduleFactLastRun: HTMLElement,
    scheduleFactFailures: HTMLElement,
  })
  const show = (place: HTMLElement, { text, tone }: Fact) => {
    place.textContent = text
    place.className = tone && `tone ${tone}`
  }
  effect(() => {
    strip.hidden = !row.value
    if (!row.value) return
    const facts = scheduleFacts(row.value)
    show(places.scheduleFactStatus, facts.status)
    show(places.scheduleFactLastRun, facts.lastRun)
    show(places.scheduleFactFailures, facts.failures)
  })
}

/** How a schedule is doing on this computer. */
const scheduleFacts = ({ status, lastResult, consecutiveFailures }: ScheduleRow) => {
  const failures: Fact = {
    text: String(consecutiveFailures),
    tone: consecutiveFailures > 0 ? 'error' : '',
  }
  return { status: STATUS[status], lastRun: lastRun(lastResult), failures }
}

const STATUS: Record<ScheduleRow['status'], Fact> = {
  running: { text: 'Running', tone: 'warning' },
  retrying: { text: 'Due', tone: 'warning' },
  paused: { text: 'Paused', tone: 'error' },
  inactive: { text: 'Off here', tone: 'dim' },
  ended: { text: 'Ended', tone: 'dim' },
  scheduled: { text: 'Scheduled', tone: 'success' },
}

const lastRun = (result: LastResult | null): Fact => {
  if (!result) return { text: '-', tone: 'dim' }
  if (result.class !== 'success') return LAST_RUN[result.class]
  return { text: `✓ ${formatScheduleMoment(result.at)}`, tone: 'success' }
}
const LAST_RUN: Record<Exclude<LastResult['class'], 'success'>, Fact> = {
  failure: { text: '✕ failed', tone: 'error' },
  attention: { text: 'needs attention', tone: 'warning' },
  neutral: { text: 'stopped', tone: 'dim' },
}
