/** What somebody outside wrote about an operation. Nothing in it is sure to be of its type. */
type Definition = Record<string, unknown>

export const effectOf = (definition: Definition): 'read' | 'write' =>
  definition['x-velmo-effect'] === 'read' ? 'read' : 'write'

/** Whether the user lets the agent use it. */
export const isEnabled = (definition: Definition) => definition['x-velmo-enabled'] === true

/** Whether a connection with this `auth` is sent a key that the user gives. With "oauth" they sign in instead. */
export const takesKey = (auth: string) => ['bearer', 'header', 'query', 'body'].includes(auth)

/** Whether another account has written what the user can use by this access to its project. */
export const isOfOthers = (access: string) => !['', 'own', 'personal'].includes(access)

export const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** Real summaries are a sentence. A page would need minutes to lay out a whole book in a script without blanks. */
const MAX_SUMMARY_CHARS = 1000

/** A summary as lists show it: without a full stop. */
export const shortSummary = (text: unknown) =>
  // The look-behind ends the search at the first of many full stops. Trying each of them would hold up the program.
  textOf(text)
    .trim()
    .slice(0, MAX_SUMMARY_CHARS)
    .replace(/(?<![.\s])[.\s]+$/, '')
