import { latinKey } from './latinKey'

type Border = { openOutside?: (address: string) => void }

const MIDDLE = 1
/** All other protocols belong to mail programs and the like. */
const BROWSERS_OWN = /^(https?|data|blob|javascript):$/

const MODIFIER = /^(Control|Alt|AltGraph|Shift|Meta)$/
/** F5 and the like, and the keys that some keyboards have for going back or loading anew. */
const FUNCTION_KEY = /^(F\d+|Browser.*)$/
const EDITING_KEY = /^([acvxyz]|Arrow.*|Home|End|Backspace|Delete|Insert|Enter)$/i
/** Ctrl+Shift+C and the like are the browser's. */
const EDITING_KEY_WITH_SHIFT = /^([vz]|Arrow.*|Home|End|Backspace|Enter)$/i

/**
 * Hides that the window is a browser's. To be called in every page before its own scripts. The page's own listeners run
 * all the same, so they must not ask whether an event's default was prevented.
 */
export const hideBrowser = () => {
  const border = globalThis as Border
  const openOutside = border.openOutside as (address: string) => void
  delete border.openOutside

  window.open = (address = 'about:blank') => {
    openOutside(new URL(address, location.href).href)
    return null
  }
  const openLink = (event: MouseEvent) => {
    const { target, button, ctrlKey, shiftKey, altKey } = event
    const link = target instanceof Element && target.closest<HTMLAnchorElement>('a[href]')
    if (!link || button > MIDDLE) return
    // With Alt, the browser would save what the link leads to.
    const isForWindow =
      button === MIDDLE || ctrlKey || shiftKey || altKey || opensWindow(link.target)
    if (!isForWindow && BROWSERS_OWN.test(link.protocol)) return
    preventDefault(event)
    // The browser takes a moment to come, and would show what was clicked twice in two tabs.
    if (event.detail > 1) return
    openOutside(link.href)
  }
  addEventListener('click', openLink, true)
  addEventListener('auxclick', openLink, true)

  addEventListener('contextmenu', preventDefault, true)
  addEventListener('dragover', refuseDrop)
  addEventListener('keydown', refuseShortcut, true)
  addEventListener('wheel', refuseZoom, { capture: true, passive: false })
}

export const preventDefault = (event: Event) => event.preventDefault()

/** Whether the target of a link is a new window. The names of frames are targets, too. */
const opensWindow = (target: string) =>
  target !== '' &&
  !/^_(self|parent|top)$/i.test(target) &&
  !document.querySelector(`iframe[name="${CSS.escape(target)}"]`)

/** What is dropped where nothing takes it, a file or an address, would open in a window of the browser. */
const refuseDrop = (event: DragEvent) => {
  const { dataTransfer, target, defaultPrevented } = event
  const takesText =
    target instanceof Element && target.closest('input, textarea, [contenteditable]') !== null
  if (!dataTransfer || defaultPrevented) return
  if (takesText && !dataTransfer.types.includes('Files')) return
  preventDefault(event)
  dataTransfer.dropEffect = 'none'
}

/** Ctrl+N, F12 and their like would open parts of the browser. Keys for editing go on working. */
const refuseShortcut = (event: KeyboardEvent) => {
  const { ctrlKey, altKey, metaKey, shiftKey } = event
  const key = latinKey(event)
  const opensTaskManager = shiftKey && key === 'Escape'
  const isShortcut = ctrlKey || altKey || metaKey || FUNCTION_KEY.test(key) || opensTaskManager
  const editingKey = shiftKey ? EDITING_KEY_WITH_SHIFT : EDITING_KEY
  const isEditing = ctrlKey && !altKey && editingKey.test(key)
  if (isShortcut && !isEditing && !MODIFIER.test(key)) preventDefault(event)
}

/** With Ctrl and the wheel, the browser would zoom the page and say so. */
const refuseZoom = (event: WheelEvent) => {
  if (event.ctrlKey) preventDefault(event)
}
