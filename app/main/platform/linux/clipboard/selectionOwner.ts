import { setTimeout as sleep } from 'node:timers/promises'
import { ask, askAtoms, connect } from '../x11/xServer'

const LOOK_MS = 5
/** No change takes longer. Emptying an empty selection changes no owner, so this time is waited out. */
const LONGEST_MS = 1000

/**
 * Has another program take a selection, and waits until the display knows. What the user or the agent copies right after
 * that would be lost otherwise.
 */
export const changeOwner = async (
  selection: 'CLIPBOARD' | 'PRIMARY',
  change: () => Promise<void>,
) => {
  const { X, lost } = await connect()
  const changeAndWatch = async () => {
    const atoms = await askAtoms(X, [selection])
    const findOwner = () =>
      ask<number>((answered) => X.GetSelectionOwner(atoms[selection], answered))
    const before = await findOwner()
    await change()
    for (let waitedMs = 0; waitedMs < LONGEST_MS; waitedMs += LOOK_MS) {
      if ((await findOwner()) !== before) return
      await sleep(LOOK_MS)
    }
  }
  try {
    await Promise.race([lost, changeAndWatch()])
  } finally {
    X.terminate()
  }
}
