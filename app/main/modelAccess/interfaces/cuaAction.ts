import { z } from 'zod'
import { wholeListOf } from '../../../shared/lists'
import { onlyGiven } from '../../../shared/onlyGiven'

const PointSchema = z.object({ x: z.number(), y: z.number() })
const RectangleSchema = PointSchema.extend({ width: z.number(), height: z.number() })

const orAbsent = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined)
/** A wrong number stays as NaN, with which nothing is carried out. Left out, it would stand for the pointer's place. */
const Coordinate = z.number().optional().catch(Number.NaN)

/**
 * What a model asks for, in the same words for every provider. All places are pixels of the capture. Any other field
 * that makes no sense is left out, and an unknown type stays, so that the model can be told of it.
 */
export const CuaActionSchema = z
  .object({
    type: z.string().catch(''),
    x: Coordinate,
    y: Coordinate,
    button: orAbsent(z.string()),
    /** The keys to press, or those to hold during a click, a scroll or a drag. */
    keys: orAbsent(wholeListOf(z.string())),
    /** How far to scroll to the right and down, in pixels of what is scrolled. */
    scroll_x: orAbsent(z.number()),
    scroll_y: orAbsent(z.number()),
    path: orAbsent(wholeListOf(PointSchema)),
    text: orAbsent(z.string()),
    ms: orAbsent(z.number()),
    /** The part of the screen that is looked at more closely. */
    rect: orAbsent(RectangleSchema),
  })
  .catch({ type: '' })
  .transform(onlyGiven)

export type CuaAction = z.infer<typeof CuaActionSchema>

/** Whether an action leaves the desktop alone, and only lets the model see it again. */
export const isLook = ({ type }: CuaAction) => type === 'wait' || type === 'screenshot'
