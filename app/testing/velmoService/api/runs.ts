import { z } from 'zod'
import { RUN_CATEGORIES } from '../../../shared/runCategories'
import type { Json } from '../../modelService/request'
import { check } from '../check'
import { refuse } from '../http'
import type { ApiRoutes } from './routes'

/** A run as the program has reported it, with what the user thought of it. */
export type Run = Json & { owner: string; reported_at: string }

const ids = z.array(z.string()).max(50).nullish()

const RunSchema = z.looseObject({
  run_id: z.uuid(),
  run_outcome: z.enum([
    'done',
    'handback',
    'stalled',
    'cap_reached',
    'capture_failed',
    'user_stopped',
    'paused',
    'interrupted',
    'abandoned',
    'transport_error',
    'out_of_credits',
    'signed_out',
    'api_error',
    'internal_error',
    'task_missing',
  ]),
  run_category: z.enum(RUN_CATEGORIES).nullish(),
  run_domains: ids,
  run_apps: ids,
  // Only a request for repair may tell what the user has asked for.
  prompt: z.never().optional(),
  run_prompt: z.never().optional(),
})
const FeedbackSchema = z.object({
  run_thumb_status: z.enum(['up', 'down']).optional(),
  run_thumb_reason: z.enum(['didnt_finish', 'misunderstood', 'other']).optional(),
  run_thumb_detail: z.string().max(2000).nullish(),
  run_repair_requested: z.literal(true).optional(),
  run_prompt: z.string().nullish(),
})

export const runRoutes = ({ runs }: { runs: Map<string, Run> }): ApiRoutes => ({
  'POST /api/runs': ({ account, body }) => {
    const row = check(RunSchema, body)
    const earlier = runs.get(row.run_id)
    if (earlier && earlier.owner !== account.email) refuse(409, 'run_id_taken')
    const reported_at = new Date().toISOString()
    runs.set(row.run_id, { ...earlier, ...row, owner: account.email, reported_at })
    return { run_id: row.run_id }
  },
  'PATCH /api/runs/*': ({ account, ids: [id], body }) => {
    const run = runs.get(String(id))
    if (run?.owner !== account.email) return refuse(404, 'run_not_found')
    return Object.assign(run, check(FeedbackSchema, body))
  },
})
