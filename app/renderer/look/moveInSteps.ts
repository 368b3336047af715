/** The time between two steps. */
const STEP_MS = 400

/**
 * Moves on by a few steps a second what moves without end, such as the dots of a Velmo that thinks. A smooth motion has
 * the window drawn anew 60 times a second, for which a computer without a fast graphics card takes half of a core.
 */
export const moveInSteps = () => {
  let steps: ReturnType<typeof setInterval> | undefined
  const step = () => {
    const endless = document.getAnimations().filter(isEndless)
    for (const animation of endless) {
      if (animation.playState !== 'paused') animation.pause()
      animation.currentTime = performance.now()
    }
    if (endless.length > 0) return
    clearInterval(steps)
    steps = undefined
  }
  addEventListener('animationstart', () => {
    steps ??= setInterval(step, STEP_MS)
  })
}

const isEndless = ({ effect }: Animation) =>
  effect?.getComputedTiming().iterations === Number.POSITIVE_INFINITY
