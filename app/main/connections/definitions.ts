/** What somebody outside wrote about an operation. Nothing in it is sure to be of its type. */
type Definition = Record<string, unknown>

export const effectOf = (definition: Definition) =>
  definition['x-velmo-effect'] === 'read' ? 'read' : 'write'

/** Whether the user lets the agent use it. */
export const isEnabled = (definition: Definition) => definition['x-velmo-enabled'] === true

export const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** The widest summary of an operation. */
export const SUMMARY_MAX = 140

/** Without the full stop of a sentence. */
export const shortSummary = (text: unknown) =>
  // Looks back so as not to try each place of a long row of them, which would hold up the program.
  textOf(text)
    .trim()
    .replace(/(?<![.\s])[.\s]+$/, '')

/** Real ones have some twenty levels. A few thousand cannot even be written as JSON. */
const MAX_LEVELS = 200

/** Also true of what holds itself. */
export const isNestedTooDeeply = (value: unknown, levels = MAX_LEVELS): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((part) => isNestedTooDeeply(part, levels - 1)))
