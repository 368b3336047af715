import { z } from 'zod'
import { check } from '../check'
import type { ApiRoutes } from './routes'

const ReportSchema = z.object({
  trigger: z.enum(['uncaughtException', 'rendererGone', 'run', 'feedback']),
  error: z.looseObject({}).nullable(),
  app: z.looseObject({}),
  run_id: z.string().nullable(),
  log_text: z.string().max(1_000_000),
})

export const diagnosticsRoutes: ApiRoutes = {
  'POST /api/diagnostics': ({ body }) => {
    check(ReportSchema, body)
    return {}
  },
}
