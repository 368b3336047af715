import { keepDialogsInFront } from './dialogsInFront'
import { hideBrowser } from './hideBrowser'

/** Runs in every page of a site, and in its frames, before their own scripts. */
hideBrowser()
keepDialogsInFront()

// The program is told when a page does not load, and shows one of its own in place of Chromium's.
if (location.protocol === 'chrome-error:') {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(':root { display: none !important }')
  document.adoptedStyleSheets = [sheet]
}
