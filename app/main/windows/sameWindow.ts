import type { FrontWindow } from '../../shared/records/frontWindow'

/** What comes and goes in the title of one document: how much is unread, and that a change is not saved yet. */
const PASSING = /(?<!\S)(?:[([]\p{Nd}[\p{Nd}.,٬'’\s]*\+?[)\]]|[*●•])(?!\S)|^[*●•]/gu

/** Whether the window in front still is the one from before, with the same document in it. */
export const isSameWindow = (before: FrontWindow | null = null, now: FrontWindow | null = null) => {
  if (!before || !now) return before === now
  const isSameDocument = documentIn(before.title) === documentIn(now.title)
  return isSameDocument && before.id === now.id && before.pid === now.pid && before.app === now.app
}

const documentIn = (title: string) => title.replace(PASSING, '').replace(/\s+/g, ' ').trim()
