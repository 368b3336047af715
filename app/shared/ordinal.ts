const rules = new Intl.PluralRules('en', { type: 'ordinal' })
const SUFFIXES: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' }

/** As "1st", "2nd" and so on. */
export const ordinal = (number: number) => `${number}${SUFFIXES[rules.select(number)] ?? 'th'}`
