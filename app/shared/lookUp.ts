/** What a table has for a name from outside. For "constructor" any plain object would answer a function. */
export const lookUp = <Value>(
  table: Readonly<Partial<Record<string, Value>>>,
  name: string,
): Value | undefined => (Object.hasOwn(table, name) ? table[name] : undefined)
