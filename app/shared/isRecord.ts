/** Whether a value from outside has named members. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The same record, or an empty one for anything else. */
export const asRecord = (value: unknown) => (isRecord(value) ? value : {})
