import { shortLine } from '../../shared/oneLine'

const MAX_CHARS = 60

/** The system makes a list of options as wide as the longest of them, even where the screen is narrower. */
export const optionLabel = (text: string) => shortLine(text, MAX_CHARS)
