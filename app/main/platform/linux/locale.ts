/**
 * How times and dates are written for the user. Without its language packs Chromium would write them as in the United
 * States, whatever the system says.
 */
export const systemLocale = () => {
  const { locale } = Intl.DateTimeFormat().resolvedOptions()
  // Node knows of no language where a variable for it is there, but empty.
  return locale === 'und' ? 'en-US' : locale
}
