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
