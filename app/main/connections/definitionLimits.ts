/** The widest summary of an operation. */
export const SUMMARY_MAX = 140
