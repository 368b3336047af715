/** What comes and goes in the title of one document: how much is unread, and that a change is not saved yet. */
const PASSING = /(?<!\S)(?:[([]\p{Nd}[\p{Nd}.,٬'’\s]*\+?[)\]]|[*●•])(?!\S)|^[*●•]/gu

/** What the title of a window says of the document in it, as long as that is the same one. */
export const documentIn = (title: string) => title.replace(PASSING, '').replace(/\s+/g, ' ').trim()
