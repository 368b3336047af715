import type { ProcessGone } from '../../platform'
import type { DisplayedBrowser } from './displayedBrowser'

type Dependencies = {
  start: () => Promise<DisplayedBrowser>
  /** Not called for a browser that was ended here. */
  browserGone: (details: ProcessGone) => void
}

/** One browser at a time: it starts when it is asked for, and anew once it has gone. */
export const createPresentBrowser = ({ start, browserGone }: Dependencies) => {
  let present: Promise<DisplayedBrowser> | undefined
  let processId: number | undefined

  const watch = async (starting: Promise<DisplayedBrowser>) => {
    const browser = await starting.catch(() => undefined)
    processId = browser?.processId
    const details = await browser?.ended
    processId = undefined
    if (present !== starting) return
    present = undefined
    if (details) browserGone(details)
  }
  /** Fails when no display answers. */
  const get = () => {
    if (!present) {
      present = start()
      watch(present)
    }
    return present
  }
  const end = async () => {
    const last = present
    present = undefined
    // A browser that failed to start has nothing to end.
    const browser = await last?.catch(() => undefined)
    browser?.end()
    await browser?.ended
  }
  return { get, end, isBrowser: (id: number) => id === processId }
}
