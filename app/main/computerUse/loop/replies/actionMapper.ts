import { onlyGiven } from '../../../../shared/onlyGiven'
import { withClosingKey } from '../../../input/closingKey'
import { type InputAction, SCROLL_PIXELS_PER_STEP } from '../../../input/inputAction'
import { isModifier, normalizeKeyName } from '../../../input/keyNames'
import { type CuaAction, CuaActionSchema } from '../../../modelAccess/interfaces/cuaAction'
import type { MouseButton } from '../../../platform/desktop'
import { roundHalfUp } from '../../../screen/roundHalfUp'

/** The length of a wait that names none. */
export const DEFAULT_WAIT_MS = 1000

/** How long the screen gets to show the effect of an action. */
export const SETTLE_MS = {
  click: 600,
  double_click: 600,
  drag: 600,
  type: 300,
  keypress: 250,
  scroll: 250,
  move: 0,
}

type Mapped = { ok: true; actions: InputAction[]; summary: string } | { ok: false; error: string }
export type MappedCuaBatch = {
  inputActions: InputAction[]
  /** One line for the user about each action that was mapped. */
  summaries: string[]
  /** The place in the model's batch that each input action came from. */
  origins: number[]
  /** The first action that cannot be carried out. Nothing after it is mapped. */
  failure: { index: number; error: string } | null
}

/** What a batch of a model's actions makes mouse and keyboard do. */
export const mapCuaBatch = (actions: CuaAction[] = []): MappedCuaBatch => {
  const mapped: MappedCuaBatch = { inputActions: [], summaries: [], origins: [], failure: null }
  for (const [index, action] of actions.entries()) {
    const result = mapCuaActionToInputActions(action)
    if (!result.ok) return { ...mapped, failure: { index, error: result.error } }
    mapped.inputActions.push(...result.actions)
    mapped.summaries.push(result.summary)
    mapped.origins.push(...result.actions.map(() => index))
  }
  return mapped
}

/** Whether it is certain which field gets what is typed next. */
export const batchEndsWithClick = (inputActions: InputAction[] = []) => {
  const last = inputActions.findLast(({ type }) => type !== 'wait')
  return last?.type === 'clickAt' || last?.type === 'click'
}

export const mapCuaActionToInputActions = (asked: unknown): Mapped => {
  const action = CuaActionSchema.parse(asked)
  const { x, y, path = [], keys = [], text = '', rect } = action
  // Without a place the mouse acts where it is.
  const isInPlace = x === undefined && y === undefined
  const place = isInPlace ? '(pointer)' : `(${coordinateText(x)},${coordinateText(y)})`
  const press = isInPlace ? { type: 'click' as const } : { type: 'clickAt' as const, x, y }
  const modifiers = heldModifiers(keys)
  const held = modifierSuffix(modifiers)

  switch (action.type) {
    case 'click': {
      const lowered = lowerButton(action.button)
      if (lowered.kind === 'key') {
        const { key, modifiers } = lowered
        return mappedTo(`nav ${action.button}`, { type: 'keyTap', key, modifiers })
      }
      const { button } = lowered
      return mappedTo(
        `click ${button} ${place}${held}`,
        withSettle('click', { ...press, button, modifiers }),
      )
    }
    case 'double_click':
      return mappedTo(
        `double_click ${place}${held}`,
        withSettle('double_click', { ...press, double: true, modifiers }),
      )
    case 'move':
      return mappedTo(`move ${place}`, withSettle('move', { type: 'moveMouse', x, y }))
    case 'scroll': {
      const dx = wheelSteps(action.scroll_x)
      const dy = wheelSteps(action.scroll_y)
      const approach: InputAction[] = isInPlace ? [] : [{ type: 'moveMouse', x, y }]
      return mappedTo(
        `scroll (${dx},${dy}) at ${place}${held}`,
        ...approach,
        withSettle('scroll', { type: 'scroll', dx, dy, modifiers }),
      )
    }
    case 'drag':
      if (path.length < 2) return { ok: false, error: 'drag needs at least 2 path points' }
      return mappedTo(
        `drag ${path.length} points${held}`,
        withSettle('drag', { type: 'dragPath', path, modifiers }),
      )
    case 'keypress':
      return mappedTo(`keypress ${keys.join('+')}`, withSettle('keypress', lowerKeypress(keys)))
    case 'type':
      return mappedTo(
        `type ${text.length} chars`,
        ...withClosingKey(withSettle('type', { type: 'typeText', text })),
      )
    case 'wait': {
      const ms = action.ms || DEFAULT_WAIT_MS
      return mappedTo(`wait ${ms}ms`, { type: 'wait', ms })
    }
    case 'screenshot':
      return mappedTo('screenshot')
    case 'zoom':
      return mappedTo(rect ? `zoom (${rect.x},${rect.y} ${rect.width}×${rect.height})` : 'zoom')
    default:
      return { ok: false, error: `unsupported CUA action "${action.type}"` }
  }
}
const mappedTo = (summary: string, ...actions: InputAction[]): Mapped => ({
  ok: true,
  actions: actions.map(onlyGiven),
  summary,
})
const withSettle = (type: keyof typeof SETTLE_MS, action: InputAction): InputAction => ({
  ...action,
  ...(SETTLE_MS[type] > 0 && { afterMs: SETTLE_MS[type] }),
})

const coordinateText = (coordinate = Number.NaN) => (Number.isNaN(coordinate) ? '?' : coordinate)
const wheelSteps = (pixels = 0) => roundHalfUp(pixels / SCROLL_PIXELS_PER_STEP)

type LoweredButton =
  | { kind: 'click'; button: MouseButton }
  | { kind: 'key'; key: 'left' | 'right'; modifiers: string[] }

/** The mouse buttons for back and forward only work in browsers, which have keys for it too. */
export const lowerButton = (
  button?: string,
  platform: string = process.platform,
): LoweredButton => {
  // With Option, an arrow key moves by words in a text field.
  const modifiers = [platform === 'darwin' ? 'command' : 'alt']
  switch (button) {
    case 'back':
      return { kind: 'key', key: 'left', modifiers }
    case 'forward':
      return { kind: 'key', key: 'right', modifiers }
    case 'middle':
    case 'wheel':
      return { kind: 'click', button: 'middle' }
    case 'right':
      return { kind: 'click', button: 'right' }
    default:
      return { kind: 'click', button: 'left' }
  }
}

/** One key with the modifiers that are held meanwhile. A lone modifier is the key, and held as well. */
const lowerKeypress = (keys: string[]): InputAction => {
  const key = keys.findLast((token) => !isModifier(token)) ?? keys.at(-1) ?? ''
  const modifiers = unlessEmpty(keys.filter(isModifier))
  return { type: 'keyTap', key: normalizeKeyName(key), modifiers }
}

const heldModifiers = (keys: string[]) =>
  unlessEmpty(keys.filter(isModifier).map((token) => token.toLowerCase()))
const modifierSuffix = (modifiers: string[] = []) =>
  modifiers.length > 0 ? ` +${modifiers.join('+')}` : ''

const unlessEmpty = (tokens: string[]) => (tokens.length > 0 ? tokens : undefined)
