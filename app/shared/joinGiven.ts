/** Joins the texts that say something, a line each unless told otherwise. */
export const joinGiven = (texts: (string | false | null | undefined)[], separator = '\n') =>
  texts.filter(Boolean).join(separator)
