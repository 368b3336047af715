import { escapeHtml } from '../../../shared/escapeHtml'

/** Markup, as opposed to a text, which may hold anything. */
export type Html = { markup: string }
type Part = Html | Html[] | string | false | null | undefined

/** Markup with parts in it. Texts among them stay texts, whatever they hold. */
export const html = (markup: TemplateStringsArray, ...parts: Part[]): Html => ({
  markup: String.raw({ raw: markup }, ...parts.map(write)),
})
const write = (part: Part): string => {
  if (Array.isArray(part)) return part.map(write).join('')
  if (typeof part === 'object' && part) return part.markup
  return escapeHtml(part || '')
}
