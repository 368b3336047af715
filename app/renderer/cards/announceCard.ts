import { joinGiven } from '../../shared/joinGiven'
import { announce, isAway } from '../announce'

/** Tells screen readers of a question that they would not notice by where the keyboard goes. */
export const announceCard = (decisionPanel: HTMLElement) => {
  const title = decisionPanel.querySelector('#decisionTitle')?.textContent
  if (!title) return
  const held = document.activeElement
  const option = decisionPanel.contains(held) && `${held?.textContent?.trim()}, button`
  if (isAway()) {
    const text = decisionPanel.querySelector<HTMLElement>('#decisionText')
    // A screen reader may miss what gets the keyboard as the window comes back, with all that is said of it.
    // biome-ignore lint/performance/useDomNodeTextContent: it keeps the rows of lists apart
    announce(joinGiven([title, text?.innerText, option]))
  } else if (!option) announce(title)
}
