/** Markup, as opposed to text that may hold anything. */
export type Html = { markup: string }
type Part = Html | Html[] | string | number | false | null | undefined

/** Puts texts into markup as what they are. */
export const html = (markup: TemplateStringsArray, ...parts: Part[]): Html => ({
  markup: String.raw({ raw: markup }, ...parts.map(write)),
})
const write = (part: Part): string => {
  if (Array.isArray(part)) return part.map(write).join('')
  if (typeof part === 'object' && part) return part.markup
  return part === false || part == null ? '' : String(part).replace(/[&<>"']/g, escapeSign)
}
const escapeSign = (sign: string) => `&#${sign.charCodeAt(0)};`
