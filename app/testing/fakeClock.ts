/** A clock that moves only when a test says so, in milliseconds. */
export const fakeClock = (start = 0) => {
  let time = start
  return {
    now: () => time,
    advance: (ms: number) => {
      time += ms
    },
  }
}
