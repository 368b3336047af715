/** Real answers and definitions have some twenty levels. A few thousand cannot even be written as JSON. */
export const MAX_LEVELS = 200

/** True also of an object that holds itself. */
export const isNestedTooDeeply = (value: unknown, levels = MAX_LEVELS): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((part) => isNestedTooDeeply(part, levels - 1)))
