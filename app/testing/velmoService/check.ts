import type { z } from 'zod'
import { refuse } from './http'

/** Answers what was sent, without unknown fields. Where one is wrong, the refusal names it. */
export const check = <Schema extends z.ZodType>(schema: Schema, sent: unknown) => {
  const read = schema.safeParse(sent, { error: ({ path }) => `${String(path?.[0])}_invalid` })
  return read.success ? read.data : refuse(400, String(read.error.issues[0]?.message))
}
