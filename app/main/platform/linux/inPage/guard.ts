import { latinKey } from './accelerator'

/**
 * Runs in every page before its own scripts, and hides that the window is a browser's. The page's own
 * listeners run all the same, so they must not ask whether an event's default was prevented.
 */
type Border = { openOutside?: (address: string) => void }

const border = globalThis as Border
const openOutside = border.openOutside as (address: string) => void
delete border.openOutside

const MIDDLE = 1
const RIGHT = 2
const refuse = (event: Event) => event.preventDefault()

// The shell decides about each close, and only a page that objects makes Chromium ask.
if (self === top) addEventListener('beforeunload', refuse)

// The page stays. This also catches addresses such as "mailto:", for which a program would start.
navigation.addEventListener('navigate', (event) => {
  if (!event.destination.sameDocument) refuse(event)
})

window.open = (address = 'about:blank') => {
  openOutside(new URL(address, location.href).href)
  return null
}
const openLink = (event: MouseEvent) => {
  const { target, button, ctrlKey, shiftKey } = event
  const link = target instanceof Element && target.closest<HTMLAnchorElement>('a[href]')
  if (!link || button === RIGHT) return
  if (link.target || button === MIDDLE || ctrlKey || shiftKey) {
    refuse(event)
    openOutside(link.href)
  }
}
addEventListener('click', openLink, true)
addEventListener('auxclick', openLink, true)
addEventListener('contextmenu', refuse, true)

// Dropped anywhere but into text, a file or an address would open in a window of the browser.
const takesText = (target: EventTarget | null) =>
  target instanceof Element && target.closest('input, textarea, [contenteditable]') !== null

addEventListener(
  'dragover',
  (event) => {
    const { dataTransfer, target } = event
    if (!dataTransfer || (takesText(target) && !dataTransfer.types.includes('Files'))) return
    refuse(event)
    dataTransfer.dropEffect = 'none'
  },
  true,
)

// Ctrl+N, F12 and their like would open parts of the browser. Keys for editing go on working.
const MODIFIER = /^(Control|Alt|AltGraph|Shift|Meta)$/
const FUNCTION_KEY = /^F\d+$/
const EDITING_KEY = /^([acvxyz]|Arrow.*|Home|End|Backspace|Delete|Insert|Enter)$/i

addEventListener(
  'keydown',
  (event) => {
    const { ctrlKey, altKey, metaKey } = event
    const key = latinKey(event)
    const isShortcut = ctrlKey || altKey || metaKey || FUNCTION_KEY.test(key)
    const isEditing = ctrlKey && !altKey && EDITING_KEY.test(key)
    if (isShortcut && !isEditing && !MODIFIER.test(key)) refuse(event)
  },
  true,
)

// The browser would zoom the page and say so.
addEventListener(
  'wheel',
  (event) => {
    if (event.ctrlKey) refuse(event)
  },
  { capture: true, passive: false },
)
