/** Signing out removes nothing. So who signs in with another account is told that theirs are still there. */
export const hiddenOwnerNote = (count: number, what: string) =>
  `${count} ${what}${count === 1 ? '' : 's'} saved under a different sign-in ${count === 1 ? 'is' : 'are'} hidden.`
