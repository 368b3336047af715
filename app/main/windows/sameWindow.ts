import { documentIn } from '../../shared/documentIn'
import type { FrontWindow } from '../../shared/records/frontWindow'

/** Whether the window in front still is the one from before, with the same document in it. */
export const isSameWindow = (before: FrontWindow | null = null, now: FrontWindow | null = null) => {
  if (!before || !now) return before === now
  const isSameDocument = documentIn(before.title) === documentIn(now.title)
  return isSameDocument && before.id === now.id && before.pid === now.pid && before.app === now.app
}
