import { counted } from '../look/counted'

/** Signing out removes nothing. So whoever signs in with another account is told that the rest is still there. */
export const hiddenOwnerNote = (count: number, what: string) =>
  `${counted(count, what)} saved under a different sign-in ${count === 1 ? 'is' : 'are'} hidden.`
