import type { SiteWindow } from '../../platform/siteWindows'
import { bringOnScreen } from '../../shell/bringToFront'
import { type AccountPage, createWindowOpener, type OpenerParts } from './accountWindow'

export type AccountWindows = ReturnType<typeof createAccountWindows>

/** All windows of the service's site that are open, one for each purpose. */
export const createAccountWindows = (parts: OpenerParts) => {
  const openWindow = createWindowOpener(parts)
  const purposes = new Map<SiteWindow, string>()
  const onTheirWay = new Set<string>()

  /** Brings the window for a purpose to the front, or opens it unless that is being done already. */
  const openOnce = async <Answer>(purpose: string, open: () => Promise<Answer>) => {
    const [window] = [...purposes].find(([, other]) => other === purpose) ?? []
    if (window) {
      bringOnScreen(window)
      window.focus()
    }
    if (window || onTheirWay.has(purpose)) return { ok: false, alreadyOpen: true } as const
    onTheirWay.add(purpose)
    try {
      return await open()
    } finally {
      onTheirWay.delete(purpose)
    }
  }
  const open = (purpose: string, page: AccountPage) => {
    const window = openWindow(page)
    purposes.set(window, purpose)
    window.on('closed', () => purposes.delete(window))
    return window
  }

  return {
    openOnce,
    open,
    /** To be called when a window has gone on to a page that has another purpose. */
    setPurpose: (window: SiteWindow, purpose: string) => {
      if (purposes.has(window)) purposes.set(window, purpose)
    },
    closeAll: () => {
      for (const window of purposes.keys()) window.destroy()
    },
  }
}
