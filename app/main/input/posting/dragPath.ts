import type { Point } from '../../platform/desktop'
import { roundHalfUp } from '../../screen/roundHalfUp'

const TREMBLES = 5

/** Adds points to a path until no hop is much longer than a step, so that what lies along it notices the drag. */
export const densifyDragPath = (points: Point[], maxStepPx: number): Point[] =>
  points.flatMap((to, index) => {
    const from = points[index - 1]
    if (!from) return to
    const steps = Math.max(1, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / maxStepPx))
    return Array.from({ length: steps }, (_, step) => ({
      x: roundHalfUp(from.x + ((to.x - from.x) * (step + 1)) / steps),
      y: roundHalfUp(from.y + ((to.y - from.y) * (step + 1)) / steps),
    }))
  })

/**
 * The motions of a hand that holds something over its target. Whether Chromium drops it there depends on what the page
 * has answered to an earlier motion.
 */
export const trembleAt = ({ x, y }: Point): Point[] => {
  const aside = { x: x > 0 ? x - 1 : x + 1, y }
  return Array.from({ length: TREMBLES }, () => [aside, { x, y }]).flat()
}
