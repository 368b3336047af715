/**
 * How times and dates are written for the user, who may have chosen that apart from the language. Node and Chromium do
 * not ask for it, and without its language packs Chromium writes them as in the United States.
 */
export const systemLocale = ({ LC_ALL, LC_TIME, LANG }: Locales = process.env) => {
  const [name = ''] = (LC_ALL || LC_TIME || LANG || '').split(/[.@]/)
  // "C" and "POSIX" are no country's.
  const isOfCountry = /^[a-z]{2,3}(_[A-Z]{2})?$/.test(name)
  const [locale] = isOfCountry ? Intl.DateTimeFormat.supportedLocalesOf(name.replace('_', '-')) : []
  return locale ?? 'en-US'
}
type Locales = { LC_ALL?: string; LC_TIME?: string; LANG?: string }
