/** Does one thing after the other. One that fails keeps none of the rest from being done. */
export const tryEach = (acts: (() => unknown)[], failed: (error: unknown) => void) => {
  for (const act of acts) {
    try {
      act()
    } catch (error) {
      failed(error)
    }
  }
}
