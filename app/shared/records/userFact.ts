/** Questions to which there is one answer at a time. */
export const ABOUT_SLOTS = [
  'email',
  'calendar',
  'browser',
  'documents',
  'messaging',
  'notes',
  'files',
  'passwords',
] as const
export type AboutSlot = (typeof ABOUT_SLOTS)[number]

/** A lasting statement about the user. */
export type UserFact = {
  id: string
  text: string
  source: 'user' | 'run' | 'chat'
  at: number
  about?: AboutSlot
}

/** What Settings shows of the memory: facts, and what failed runs have taught. */
export type RememberedRow = Omit<UserFact, 'source'> & { source: UserFact['source'] | 'failure' }
