import type { SchedulePreview } from '../../shared/records/schedule'
import type { SchedulePreset } from '../../shared/records/schedulePreset'
import { localZone } from '../platform/localZone'
import { buildCron } from './scheduleMath/buildCron'
import { nextOccurrences } from './scheduleMath/occurrences'
import { summarize } from './scheduleMath/summarize'

const SHOWN_RUNS = 3

/** What a preset would come to on this computer, or why it cannot be. */
export const previewSchedule = (preset: SchedulePreset, locale: string): SchedulePreview => {
  try {
    const { cron, endsAt } = buildCron(preset)
    const nextRuns = nextOccurrences({ cron, endsAt, timezone: localZone() }, SHOWN_RUNS)
    return {
      ok: true,
      cron,
      summary: summarize(preset, locale),
      nextRuns: nextRuns.map((time) => new Date(time).toISOString()),
    }
  } catch (error) {
    return { ok: false, error: (error as Error).message }
  }
}
