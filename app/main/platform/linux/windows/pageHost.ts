import type { WebContents } from '../../browserWindows'
import type { ProcessGone } from '../../platform'
import type { OpenWindow } from '../chromium/displayedBrowser'

/** What a window needs to show a page of the program's own. */
export type PageHost = {
  openWindow: () => Promise<OpenWindow>
  /** Takes a page's request and gives the answer, both in the bridge's own text. */
  answer: (page: WebContents, request: string) => Promise<string>
  pageGone: (page: WebContents, details: ProcessGone) => void
  guardScriptPath: string
}
