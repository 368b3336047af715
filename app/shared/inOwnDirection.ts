/** From the first Hebrew letter to the last Arabic one. */
const RIGHT_TO_LEFT = /[\u0590-\u08ff]/

/** A date or time of the user's language, whose parts would change places in an English sentence around it. */
export const inOwnDirection = (written: string) =>
  RIGHT_TO_LEFT.test(written) ? `\u2067${written}\u2069` : written
