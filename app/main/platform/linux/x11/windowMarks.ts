/**
 * Every window opens on an empty page whose address holds the window's number. By that number its page and its X window
 * are found, and the class tells them from those of another browser.
 */
export const newWindowClass = () => `velmolink-${process.pid}-${++browsers}`
let browsers = 0

/** No number is used twice: a window that was asked of a browser that ended may still come to the next one. */
export const newWindowNumber = () => ++windows
let windows = 0

export const firstAddress = (windowNumber: number) => `data:text/html,w${windowNumber}`

/** Undefined for a page that is none of ours. */
export const numberOfPage = (address: string) => numberIn(/^data:text\/html,w(\d+)$/, address)

/** Reads the property WM_CLASS, in which Chromium has made a name of the address. */
export const numberOfXWindow = (wmClass: string, windowClass: string) =>
  numberIn(new RegExp(`^text_html,w(\\d+)\0${windowClass}\0$`), wmClass)

const numberIn = (pattern: RegExp, text: string) => {
  const number = pattern.exec(text)?.[1]
  return number === undefined ? undefined : Number(number)
}
