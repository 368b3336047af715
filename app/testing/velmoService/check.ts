import type { z } from 'zod'
import { refuse } from './http'

/** What was sent, without what nobody asked for. The refusal names the field that is wrong. */
export const check = <Schema extends z.ZodType>(schema: Schema, sent: unknown) => {
  const read = schema.safeParse(sent, { error: ({ path }) => `${String(path?.[0])}_invalid` })
  return read.success ? read.data : refuse(400, String(read.error.issues[0]?.message))
}
