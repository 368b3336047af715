import { z } from 'zod'
import { asRecord } from '../../../shared/isRecord'
import {
  type LastResult,
  LastResultSchema,
  type PausedReason,
  PausedReasonSchema,
} from '../../../shared/records/schedule'
import type { NextRun } from '../scheduleMath/nextRun'

const LOCAL_VERSION = 1

/** What this computer knows of a schedule, and the service does not. */
export type LocalRow = {
  /** Whether it runs here. */
  isActive: boolean
  /** Null until it is worked out. */
  nextRun: NextRun | null
  /** The time for which it ran last, so that a clock that is set back brings no second run for it. */
  ranFor: string | null
  /** How many of its last runs have failed, one after another. */
  failures: number
  pausedReason: PausedReason | null
  lastResult: LastResult | null
  /** When its present run has begun. */
  runningSince: string | null
}
export const FIRST_SEEN: LocalRow = {
  isActive: false,
  nextRun: null,
  ranFor: null,
  failures: 0,
  pausedReason: null,
  lastResult: null,
  runningSince: null,
}

/** The file has a table for each thing that is known of the rows, by their ids. */
const table = <Value extends z.ZodType>(value: Value) =>
  z.record(z.string(), value.nullable().catch(null)).catch({})
const FileSchema = z.object({
  activeById: table(z.boolean()),
  nextRunAtById: table(z.object({ at: z.iso.datetime().nullable(), key: z.string() })),
  ranForById: table(z.iso.datetime()),
  consecutiveFailuresById: table(z.int()),
  pausedById: table(PausedReasonSchema),
  lastResultById: table(LastResultSchema),
})
export const isUsable = (content: unknown): content is object =>
  asRecord(content).version === LOCAL_VERSION

export const rowsIn = (content: object) => {
  const file = FileSchema.parse(content)
  return Object.keys(file.activeById).map((id): [string, LocalRow] => [
    id,
    {
      isActive: file.activeById[id] ?? false,
      nextRun: file.nextRunAtById[id] ?? null,
      ranFor: file.ranForById[id] ?? null,
      failures: file.consecutiveFailuresById[id] ?? 0,
      pausedReason: file.pausedById[id] ?? null,
      lastResult: file.lastResultById[id] ?? null,
      runningSince: null,
    },
  ])
}

export const toFile = (rows: Map<string, LocalRow>) => {
  const tableOf = <Value>(read: (row: LocalRow) => Value | null) =>
    Object.fromEntries(
      [...rows].map(([id, row]) => [id, read(row)] as const).filter(([, value]) => value !== null),
    )
  return {
    version: LOCAL_VERSION,
    activeById: tableOf(({ isActive }) => isActive),
    nextRunAtById: tableOf(({ nextRun }) => nextRun),
    ranForById: tableOf(({ ranFor }) => ranFor),
    consecutiveFailuresById: tableOf(({ failures }) => failures || null),
    pausedById: tableOf(({ pausedReason }) => pausedReason),
    lastResultById: tableOf(({ runningSince, lastResult }) =>
      runningSince ? cutShort(runningSince) : lastResult,
    ),
  }
}

/** What the file says of a run that is under way: the program may never get to say more. */
const cutShort = (at: string): LastResult => ({ at, class: 'attention', detail: 'interrupted' })
