/** An argument where only text can stand. */
export const valueText = (value: unknown) =>
  typeof value === 'string' ? value : JSON.stringify(value)
