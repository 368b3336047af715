import { batch, type Signal, signal } from '@preact/signals-core'

export type OfVisit = ReturnType<typeof createVisits>['ofVisit']

/** A visit lasts until somebody else signs in. They find the page as if it had just opened. */
export const createVisits = () => {
  const resets: (() => void)[] = []
  /** Another record for each visit. */
  const visit = signal({})
  return {
    visit,
    /** Makes a signal that has its first value again in the next visit. */
    ofVisit: <Value>(first: Value): Signal<Value> => {
      const made = signal(first)
      resets.push(() => {
        made.value = first
      })
      return made
    },
    beginVisit: () =>
      batch(() => {
        visit.value = {}
        for (const reset of resets) reset()
      }),
  }
}
