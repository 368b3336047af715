import type { ModelUsage } from './modelUsage'
import type { SystemSample } from './systemSample'

/** What the hosted service will be told of a run. Times are ISO texts. */
export type RunReport = {
  id: string
  startedAt: string
  taskId: string | null
  scheduledTaskId: string | null
  projectId: string | null
  skillIds: string[]
  apiIds: string[]
  mcpServerIds: string[]
  usage: ModelUsage | null
  /** How many replies the models that used the computer have sent. */
  turns: number
  apps: string[]
  domains: string[]
  system: SystemSample | null
  /** How many steps the agent itself had marked as done when it finished. */
  stepsDone: number | null
  /** This is set before the report goes out, so that it goes out only once. */
  reportedAt: string | null
  model?: string | null
  feedback?: RunFeedback
}

/** What can have been wrong with a run. */
export const THUMB_REASONS = ['didnt_finish', 'misunderstood', 'other'] as const
export type ThumbReason = (typeof THUMB_REASONS)[number]

export type RunFeedback = {
  thumb?: 'up' | 'down'
  reason?: ThumbReason
  detail?: string | null
  at?: string
  logSent?: boolean
  repairRequested?: true
  repairAt?: string
}
