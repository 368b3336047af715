import { z } from 'zod'

/** What the service's review has decided. Null until it has. */
export const review = z.enum(['approved', 'rejected']).nullable().catch(null)
