import { localZone } from './localZone'

/** Writes dates as models read them best, such as "Friday, January 1, 2027", and the time of day with a `timeStyle`. */
export const datesInWords = (style: Pick<Intl.DateTimeFormatOptions, 'timeStyle'> = {}) => {
  const options = { dateStyle: 'full', ...style, timeZone: localZone() } as const
  return new Intl.DateTimeFormat('en-US', options).format
}
