import { type CuaAction, isLook } from '../../../modelAccess/interfaces/cuaAction'
import type { Point } from '../../../platform/desktop'
import { roundHalfUp } from '../../../screen/roundHalfUp'

/** How many batches are remembered. */
export const WINDOW = 6
/** Clicks on the same button are rarely on the same pixel. */
export const COORD_BUCKET_PX = 50
const COMPARED_CHARACTERS = 40

type Verdict = { trip: boolean; trips: number; pattern?: 'repeat' | 'alternation' }

/** Notices a run that goes round in circles, though the screen keeps changing. */
export const createOscillationDetector = () => {
  let recent: string[] = []
  let trips = 0

  const record = (signature: string | null): Verdict => {
    // A look between two actions neither breaks a pattern nor is one.
    if (signature === null) return { trip: false, trips }
    recent = [...recent, signature].slice(-WINDOW)
    const pattern = patternOf(recent)
    if (!pattern) return { trip: false, trips }
    recent = []
    trips++
    return { trip: true, trips, pattern }
  }
  return {
    record,
    /** The run has come further: what it did before makes no pattern with what follows. */
    forget: () => {
      recent = []
    },
  }
}

const patternOf = (signatures: string[]) => {
  const [last, second, third, fourth] = signatures.toReversed()
  if (last !== third) return null
  if (last === second) return 'repeat'
  return second === fourth ? 'alternation' : null
}

/** A text that is the same for batches that do the same, or null for one that only looks or waits. */
export const actionSignature = (actions: CuaAction[] = [], targetApp: string | null = null) => {
  const parts = actions.filter((action) => action && !isLook(action)).map(partOf)
  return parts.length > 0 ? `${parts.join('|')}@${targetApp ?? ''}` : null
}

/** The direction of a batch that does nothing but read on. Null for any other. */
export const readingDirection = (actions: CuaAction[] = []) => {
  const acts = actions.filter((action) => !isLook(action))
  const directions = acts.map(({ type, keys = [], scroll_x, scroll_y }) => {
    if (type === 'scroll') return `${directionOf(scroll_x)},${directionOf(scroll_y)}`
    const [, page] = PAGE_KEY_RE.exec(keys.join('+')) ?? []
    return page ? `0,${page.toLowerCase() === 'up' ? -1 : 1}` : null
  })
  const [first = null] = directions
  return directions.every((direction) => direction === first) ? first : null
}
const PAGE_KEY_RE = /^page_?(up|down)$/i

const partOf = ({ type, rect, x, y, path, text, keys, scroll_x, scroll_y }: CuaAction) => {
  const dropPoint = type === 'drag' && path?.at(-1)
  return [
    type,
    type === 'zoom' && rect && `${placeOf(rect)},${bucket(rect.width)},${bucket(rect.height)}`,
    (x ?? y) !== undefined && placeOf({ x, y }),
    dropPoint && placeOf(dropPoint),
    text?.slice(0, COMPARED_CHARACTERS),
    keys?.join('+'),
    (scroll_x ?? scroll_y) !== undefined && `${directionOf(scroll_x)},${directionOf(scroll_y)}`,
  ]
    .filter((part) => typeof part === 'string')
    .join(':')
}
const placeOf = ({ x, y }: Partial<Point>) => `${bucket(x)},${bucket(y)}`
const bucket = (value = 0) => roundHalfUp(value / COORD_BUCKET_PX)
const directionOf = (distance = 0) => Math.sign(distance)
