import { z } from 'zod'
import type { SchedulePreset } from './schedulePreset'
import type { ServiceFailure } from './serviceFailure'

const filled = z.string().trim().min(1)
const textOrNull = z.string().nullable().catch(null)

/** A schedule of the account, which all its computers share. */
export const ScheduledTaskSchema = z.object({
  scheduled_task_id: filled,
  task_id: filled,
  /** The task's name when the schedule was saved. */
  scheduled_task_label: z.string().catch(''),
  scheduled_task_cron: filled,
  /** Null stands for each computer's own. */
  scheduled_task_timezone: textOrNull,
  /** The last day on which the task may run, as "2026-12-31". */
  scheduled_task_ends_at: textOrNull,
  scheduled_task_created_at: z.string().catch(''),
})
export type ScheduledTask = z.infer<typeof ScheduledTaskSchema>

/** The account's schedules, and what this computer does about them. */
export type ScheduleState = {
  /** False while nobody is signed in, or another provider is used. */
  enabled: boolean
  rows: ScheduleRow[]
}
export type ScheduleRow = {
  id: string
  taskId: string
  /** The name of the task, with its project. */
  label: string
  /** Null when the editor cannot describe it. */
  preset: SchedulePreset | null
  /** What the preset says, in a line. */
  summary: string
  cron: string
  timezone: string | null
  endsAt: string | null
  /** Whether it runs on this computer. */
  active: boolean
  status: 'running' | 'paused' | 'inactive' | 'ended' | 'retrying' | 'scheduled'
  pausedReason: PausedReason | null
  /** A row that is "retrying" waits for this. */
  deferredGate: ScheduleGate | null
  nextRunAt: string | null
  consecutiveFailures: number
  lastResult: LastResult | null
}

export const PausedReasonSchema = z.enum(['failures', 'task-missing', 'task-rejected'])
export type PausedReason = z.infer<typeof PausedReasonSchema>

/** What keeps a task from running though its time has come. */
export type ScheduleGate =
  | 'window-gone'
  | 'top-up'
  | 'agent-busy'
  | 'screen-locked'
  | 'user-active'
  | 'user-writing'
  | 'task-review'
  | 'server-unreachable'
  | 'key-locked'

export const LastResultSchema = z.object({
  at: z.string(),
  /** "attention" waits for somebody, "neutral" was stopped by the user. */
  class: z.enum(['success', 'failure', 'attention', 'neutral']),
  detail: z.string(),
})
export type LastResult = z.infer<typeof LastResultSchema>

/** Tells the main page to run a task. Its first step brings the nonce back. */
export type ScheduleFire = {
  scheduledTaskId: string
  fireNonce: string
  qualifiedName: string
  taskId: string
  projectId: string | null
}
/** A page that is busy answers a fire with this. */
export type FireDecline = {
  scheduledTaskId: string
  fireNonce: string
  accepted: false
  reason: 'busy'
  /** The user is in the middle of a text, and no run is in the way. */
  isWriting?: true
}

/** Without an id it is a new schedule. */
export type ScheduleEdit = {
  scheduledTaskId?: string
  taskId: string
  preset: SchedulePreset
  /** The name of a task that was just made, and is in no list yet. */
  label?: string
}
export type SavedSchedule = { ok: true; row: ScheduledTask } | ServiceFailure

/** What a preset means, with its next runs. */
export type SchedulePreview =
  { ok: true; cron: string; summary: string; nextRuns: string[] } | { ok: false; error: string }
