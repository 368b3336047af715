import { z } from 'zod'

// For lists that somebody outside has written. `z.array` keeps an error for each wrong entry: 1 MB of them would hold up
// the program for seconds, and 30 MB fill its memory.

/** A list with so many wrong entries is something else than we expect. */
const MAX_WRONG = 10_000

/** Takes the entries of a list that can be read. A wrong one costs no other. */
export const readable =
  <Entry extends z.ZodType>(entry: Entry) =>
  (entries: unknown[]) => {
    const read: z.infer<Entry>[] = []
    let wrong = 0
    for (const one of entries) {
      const { success, data } = entry.safeParse(one)
      if (success) read.push(data)
      else if (++wrong === MAX_WRONG) break
    }
    return read
  }

/** The same, for what may also be missing, or no list. */
export const listOf = <Entry extends z.ZodType>(entry: Entry) =>
  z.array(z.unknown()).default([]).catch([]).transform(readable(entry))

/** The same for a table. */
export const tableOf = <Entry extends z.ZodType>(entry: Entry) =>
  z
    .record(z.string(), z.unknown())
    .catch({})
    .transform((table) => {
      const read: Record<string, z.infer<Entry>> = {}
      for (const [name, one] of Object.entries(table)) {
        const { success, data } = entry.safeParse(one)
        if (success) read[name] = data
      }
      return read
    })

/** All entries, or none where one of them is wrong. */
export const wholeListOf = <Entry extends z.ZodType>(entry: Entry) =>
  z.array(z.unknown()).transform((entries, { issues }) => {
    const read: z.infer<Entry>[] = []
    for (const [at, one] of entries.entries()) {
      const { success, data, error } = entry.safeParse(one)
      if (!success) {
        for (const issue of error.issues) {
          issues.push({ ...issue, code: 'custom', input: one, path: [at, ...issue.path] })
        }
        return z.NEVER
      }
      read.push(data)
    }
    return read
  })
