/** An argument as it is written where only text can stand. */
export const valueText = (value: unknown) =>
  typeof value === 'string' ? value : JSON.stringify(value)
