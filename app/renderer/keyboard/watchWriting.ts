import { isFillingIn } from './whoHasIt'

/** Whoever has written nothing for so long has left the text as it is. */
const LEFT_MS = 600_000
const POLL_MS = 500

export type WritingWatch = ReturnType<typeof watchWriting>

/** Knows whether the user is in the middle of a text. What begins by itself waits until they are not. */
export const watchWriting = () => {
  let lastAt = Number.NEGATIVE_INFINITY
  addEventListener('input', () => {
    lastAt = performance.now()
  })
  const isWriting = () =>
    document.hasFocus() && isFillingIn() && performance.now() - lastAt < LEFT_MS
  return {
    isWriting,
    whenDone: async () => {
      while (isWriting()) await new Promise((resolve) => setTimeout(resolve, POLL_MS))
    },
  }
}
