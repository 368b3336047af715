/** A text on one line, without spare white space. */
export const oneLine = (text?: string | null) => (text ?? '').replace(/\s+/g, ' ').trim()
