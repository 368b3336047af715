/** Whether a value from outside has named members. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Without members where it is something else. */
export const asRecord = (value: unknown) => (isRecord(value) ? value : {})
