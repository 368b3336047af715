import { lookUp } from '../../shared/lookUp'
import { summarizeError } from '../state/debugLog'
import type { DesktopPrimitive, InputAction } from './inputAction'
import { type KeyBindings, platformBindings } from './keyBindings'

export const PRIMITIVE_TYPES = [
  'launchApp',
  'openUrl',
  'newTab',
  'showDesktop',
  'windowOp',
] satisfies DesktopPrimitive['type'][]

export const isPrimitive = (type?: string) => PRIMITIVE_TYPES.some((one) => one === type)

/** The system has no keys for an action. */
class NoKeys extends Error {}

/** Why an action was not done, in words for the model and the user. */
export const whyNotDone = (error: unknown) =>
  error instanceof NoKeys
    ? 'On this system, it takes the mouse and the keyboard to do that.'
    : summarizeError(error).message

/** The keystrokes that a desktop primitive stands for. It fails where the system has none for it. */
export const lowerPrimitive = (
  action: InputAction,
  { platform = process.platform }: { platform?: string } = {},
) => {
  const bindings = platformBindings(platform)
  if (!bindings) {
    throw new NoKeys(`desktopPrimitives: no key bindings for platform "${platform}".`)
  }
  const steps = keystrokes(action, (binding) => {
    const chord = lookUp(bindings, binding)
    if (chord) return { type: 'keyTap', ...chord }
    const name = action.type === 'windowOp' ? `windowOp ${action.op}` : action.type
    throw new NoKeys(`desktopPrimitives: "${name}" is not supported on ${platform} yet.`)
  })
  // The pause that was asked for comes after the whole sequence.
  const last = steps.at(-1)
  if (last && action.afterMs) last.afterMs = action.afterMs
  return steps
}

/** Puts keystrokes in the place of each desktop primitive. */
export const lowerPrimitives = (actions: InputAction[] = [], platform?: string) =>
  actions.flatMap((action) =>
    isPrimitive(action?.type) ? lowerPrimitive(action, { platform }) : [action],
  )

const keystrokes = (
  action: InputAction,
  tap: (binding: keyof KeyBindings) => InputAction,
): InputAction[] => {
  switch (action.type) {
    case 'launchApp':
      // The launcher also finds what is pinned nowhere, and brings a running program to the front.
      return [
        tap('openLauncher'),
        wait(700),
        typeRequired(action.appName, 'launchApp requires appName.'),
        wait(500),
        tap('submit'),
      ]
    case 'openUrl':
      return [
        tap('addressBar'),
        // The page of a new tab takes the focus back first, and would search for the address.
        wait(450),
        typeRequired(action.url, 'openUrl requires url.'),
        // The browser has to see first that it is an address.
        wait(300),
        tap('submit'),
        wait(1500),
      ]
    case 'newTab':
      // The page of a new tab takes the focus when it has loaded.
      return [tap('newTab'), wait(700)]
    case 'showDesktop':
      return [tap('showDesktop'), wait(500)]
    case 'windowOp':
      return [tap(action.op), wait(500)]
    default:
      throw new Error(`desktopPrimitives: cannot lower action "${action.type}".`)
  }
}

const wait = (ms: number): InputAction => ({ type: 'wait', ms })
const typeRequired = (text: string | undefined, failure: string): InputAction => {
  const typed = text?.trim()
  if (!typed) throw new Error(failure)
  return { type: 'typeText', text: typed }
}
