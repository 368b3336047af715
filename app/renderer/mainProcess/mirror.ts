import type { Signal } from '@preact/signals-core'

type Options<Owner, Answer> = {
  /** Null until there is something of the present owner. */
  shown: Signal<Answer | null>
  /** Whose it is, such as an account or a project. */
  owner: () => Owner
  read: (owner: Owner) => Promise<Answer>
}
type Reading<Owner> = { owner: Owner; done: Promise<void>; next?: Promise<void> }

/**
 * Shows something that the main process keeps. Answers how to read it anew: one reading at a time, and whoever
 * asks meanwhile waits for another, which cannot miss what they have just changed.
 */
export const createMirror = <Owner, Answer>({ shown, owner, read }: Options<Owner, Answer>) => {
  let shownOwner = owner()
  let current: Reading<Owner> | null = null

  const start = () => {
    const reading = { owner: owner(), done: Promise.resolve() }
    if (reading.owner !== shownOwner) shown.value = null
    shownOwner = reading.owner
    current = reading
    const take = (answer: Answer) => {
      if (current !== reading) return
      current = null
      // The owner may have changed while the answer was on its way.
      if (owner() !== reading.owner) return refresh()
      shown.value = answer
    }
    const fail = (error: unknown) => {
      if (current === reading) current = null
      throw error
    }
    reading.done = read(reading.owner).then(take, fail)
    return reading.done
  }
  const refresh = (): Promise<void> => {
    if (!current || current.owner !== owner()) return start()
    current.next ??= current.done.then(refresh, refresh)
    return current.next
  }
  return refresh
}
