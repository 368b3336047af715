import type { MenuLine } from '../menu'
import style from './menuBar.css' with { type: 'text' }
import { drawMenuBar } from './menuElements'

const UNFOLDED = '[aria-expanded="true"]'

const itemsOf = (menu: Element | null) => [
  ...(menu?.querySelectorAll<HTMLElement>(':scope > [tabindex]') ?? []),
]
const itemAt = ({ target }: Event) =>
  target instanceof Element ? target.closest<HTMLElement>('[tabindex]') : null
const isTitle = (item: HTMLElement) => item.ariaHasPopup === 'menu'

type Dependencies = {
  choose: (number: number) => void
  toggled: (isOpen: boolean) => void
}

/** The application menu over the page's top edge, which the page neither sees nor styles. */
export const createMenuBar = ({ choose, toggled }: Dependencies) => {
  const host = document.createElement('velmolink-menu')
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(style)
  root.adoptedStyleSheets = [sheet]
  // A modal dialog lies over the page's own, and gives the focus back together with its selection.
  const dialog = document.createElement('dialog')
  root.append(dialog)

  const isOpen = () => host.isConnected
  const open = (lines: MenuLine[]) => {
    const bar = drawMenuBar(lines)
    dialog.replaceChildren(bar)
    showState(lines)
    document.documentElement.append(host)
    dialog.showModal()
    itemsOf(bar)[0]?.focus()
    toggled(true)
  }
  const close = () => {
    if (!isOpen()) return
    dialog.close()
    host.remove()
    toggled(false)
  }
  const showState = (lines: MenuLine[]) => {
    for (const { number, type, enabled, checked, submenu } of lines) {
      const item = root.getElementById(String(number))
      if (item) item.ariaDisabled = String(!enabled)
      if (item && type === 'checkbox') item.ariaChecked = String(checked)
      if (submenu) showState(submenu)
    }
  }

  /** Unfolds the menu of a title, and folds up the others. */
  const unfold = (title: HTMLElement) => {
    for (const item of itemsOf(title.parentElement)) {
      if (isTitle(item)) item.ariaExpanded = String(item === title)
      if (item === title) item.focus()
    }
  }
  const enter = (title: HTMLElement) => {
    unfold(title)
    itemsOf(title.nextElementSibling)[0]?.focus()
  }
  const act = (item: HTMLElement) => {
    if (isTitle(item)) return enter(item)
    if (item.ariaDisabled === 'true') return
    choose(Number(item.id))
  }

  dialog.addEventListener('mousemove', (event) => {
    const item = itemAt(event)
    if (item && isTitle(item) && root.querySelector(UNFOLDED)) unfold(item)
    else item?.focus()
  })
  dialog.addEventListener('mousedown', (event) => {
    // The press would take the focus from the item that has it.
    event.preventDefault()
    const item = itemAt(event)
    if (event.target === dialog || item?.matches(UNFOLDED)) close()
    else if (item && isTitle(item)) unfold(item)
  })
  dialog.addEventListener('mouseup', (event) => {
    const item = itemAt(event)
    if (item && !isTitle(item)) act(item)
  })
  dialog.addEventListener('click', (event) => {
    const item = itemAt(event)
    // A screen reader clicks without a mouse.
    if (item && event.detail === 0) act(item)
  })

  const beside = (item: HTMLElement, step: number) => {
    const items = itemsOf(item.parentElement)
    return items[(items.indexOf(item) + step + items.length) % items.length]
  }
  const moveSideways = (item: HTMLElement, step: number) => {
    const unfolded = root.querySelector<HTMLElement>(UNFOLDED)
    const next = beside(unfolded ?? item, step)
    if (next && unfolded) enter(next)
    else next?.focus()
  }
  const moveDown = (item: HTMLElement, step: number) => {
    if (isTitle(item)) enter(item)
    else beside(item, step)?.focus()
  }
  const find = (item: HTMLElement, letter: string) => {
    const items = itemsOf(item.parentElement)
    const at = items.indexOf(item) + 1
    const found = [...items.slice(at), ...items.slice(0, at)].find((other) =>
      other.textContent.toLowerCase().startsWith(letter.toLowerCase()),
    )
    if (found && isTitle(found)) enter(found)
    else found?.focus()
  }
  /** Takes every key while the menu is open. */
  const press = (key: string) => {
    const item = root.querySelector<HTMLElement>(':focus')
    if (key === 'Escape') close()
    else if (!item) return
    else if (key === 'Enter' || key === ' ') act(item)
    else if (key === 'ArrowLeft') moveSideways(item, -1)
    else if (key === 'ArrowRight') moveSideways(item, 1)
    else if (key === 'ArrowUp') moveDown(item, -1)
    else if (key === 'ArrowDown') moveDown(item, 1)
    else if (key.length === 1) find(item, key)
  }
  return { isOpen, open, close, showState, press }
}
