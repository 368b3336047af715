/** From the first Hebrew letter to the last Arabic one. */
const RIGHT_TO_LEFT = /[\u0590-\u08ff]/

/** Keeps the parts of a date or time in order, which would change places in an English sentence. */
export const inOwnDirection = (written: string) =>
  RIGHT_TO_LEFT.test(written) ? `\u2067${written}\u2069` : written
