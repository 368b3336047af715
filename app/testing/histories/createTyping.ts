import { setTimeout as sleep } from 'node:timers/promises'
import { IPC } from '../../shared/ipc'
import type { Random } from './random'
import type { Desktop } from './startDesktop'

const LONGEST_PAUSE_MS = 4500

type Dependencies = {
  random: Random
  desktop: Desktop
  note: (what: string) => void
  onProblem: (problem: string) => void
}

/** Lets somebody write into a window, and notices each letter that goes astray. */
export const createTyping = ({ random, desktop, note, onProblem }: Dependencies) => {
  /** Whether the page has told the program that its user is writing. */
  let isWriting = false
  /** No press does this: the page tells it by itself. */
  const tellOfWriting = (composing: boolean) => {
    isWriting = composing
    void desktop.ask(IPC.Turn.Compose, { composing })
  }
  /** Types a text, with pauses, into a window. */
  const type = async (title: string, text: string) => {
    // Models answer at once here. While a real one thinks, even a letter each 3 s is in time to hold a run that begins.
    const pauseMs = random.pick([200, 1000, 2000])
    desktop.press(title)
    const before = desktop.textIn(title)
    let lastAt = Date.now()
    for (let length = 1; length <= text.length; length++) {
      // On a busy computer the pause was so long that the agent could take them for gone.
      if (Date.now() - lastAt > LONGEST_PAUSE_MS) return
      lastAt = Date.now()
      desktop.type(text.charAt(length - 1))
      if (desktop.textIn(title) !== before + text.slice(0, length)) {
        return onProblem(`a letter for ${title} went astray after "${text.slice(0, length - 1)}"`)
      }
      if (title === 'VelmoLink') tellOfWriting(true)
      await sleep(pauseMs)
    }
  }
  const write = async (title: string, text: string) => {
    note(`writes into ${title}`)
    await type(title, text)
    // The text is sent, or wiped out.
    if (title === 'VelmoLink') tellOfWriting(false)
  }
  return {
    write,
    isWriting: () => isWriting,
    /** To be called when the page has gone. */
    forget: () => {
      isWriting = false
    },
  }
}
