import { counted } from '../look/counted'

/** Signing out removes nothing. So who signs in with another account is told that theirs are still there. */
export const hiddenOwnerNote = (count: number, what: string) =>
  `${counted(count, what)} saved under a different sign-in ${count === 1 ? 'is' : 'are'} hidden.`
