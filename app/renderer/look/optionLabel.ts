import { shortLine } from '../../shared/oneLine'

const MAX_CHARS = 60

/** The system makes a list of options as wide as the longest of them, also when the screen is not. */
export const optionLabel = (text: string) => shortLine(text, MAX_CHARS)
