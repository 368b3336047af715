import { randomBytes } from 'node:crypto'
import { SCROLL_PIXELS_PER_STEP } from '../../../input/inputAction'
import type { CuaAction } from '../../../modelAccess/interfaces/cuaAction'
import type { RequestBody } from './requestBody'

/** Makes the requests of one conversation such that Meta takes them. */
export const createMetaBody = () => {
  const cacheKey = `vl-${randomBytes(12).toString('hex')}`
  const effort = process.env.VL_META_EFFORT

  return ({ truncation, tool_choice, tools, reasoning, ...body }: RequestBody) => ({
    ...body,
    // The model always chooses by itself, so it gets no tools where it is to answer in words.
    ...(tool_choice !== 'none' && { tools }),
    ...((reasoning || effort) && { reasoning: { ...reasoning, ...(effort && { effort }) } }),
    prompt_cache_key: cacheKey,
  })
}

/** An action in the words of the other providers, and still in pixels of the picture. */
export const canonicalMetaAction = (
  action: CuaAction,
  scaleX: number,
  scaleY: number,
): CuaAction => {
  if (action.type === 'scroll') {
    // Meta counts steps of the wheel.
    const { scroll_x = 0, scroll_y = 0 } = action
    return {
      ...action,
      scroll_x: (scroll_x * SCROLL_PIXELS_PER_STEP) / scaleX,
      scroll_y: (scroll_y * SCROLL_PIXELS_PER_STEP) / scaleY,
    }
  }
  if (action.type === 'keypress' && action.keys) {
    // The other providers write "PageDown". A lone "_" is a key.
    const keys = action.keys.map((key) => (key.length > 1 ? key.replaceAll('_', '') : key))
    return { ...action, keys }
  }
  return action
}
