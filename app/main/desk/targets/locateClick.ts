import { type InputAction, LONGEST_AFTER_MS } from '../../input/inputAction'
import type { BrowserWindow } from '../../platform/browserWindows'
import { ifInSight } from '../../shell/bringToFront'
import type { WantedTarget } from '../aim/prompts'
import type { GroundedClick } from '../goalActions/goalActions'
import { prepareSurfaceForTarget, targetsController } from './prepareSurface'
import type { SettledWindows } from './settledWindows'
import type { HomingLock, HomingMiss, HomingRequest, VisualHoming } from './visualHoming'

const AFTER_CLICK_MS = 1500

export type OwnWindow = Pick<
  BrowserWindow,
  'isDestroyed' | 'isVisible' | 'isMinimized' | 'getBounds'
>
type Dependencies = {
  windows: SettledWindows
  runVisualHomingClick: VisualHoming['runVisualHomingClick']
  getMainWindow: () => OwnWindow | null
}
export type ClickContext = Pick<
  HomingRequest,
  'conversationId' | 'userGoal' | 'settingsState' | 'apiKey'
>
/** A target that was found. What is left is to go there and press. */
export type PendingClick = WantedTarget & HomingLock & { clickActions: InputAction[] }

/** Shows and finds what is to be clicked. */
export const createLocateClick = ({
  windows,
  runVisualHomingClick,
  getMainWindow,
}: Dependencies) => {
  const ownBounds = () => ifInSight(getMainWindow())?.getBounds() ?? null

  /** No window is moved when the right one is in front already. */
  return async (
    click: GroundedClick,
    { isInFront, ...context }: ClickContext & { isInFront: boolean },
  ): Promise<PendingClick | HomingMiss> => {
    const wanted = { ...describeTarget(click), userGoal: context.userGoal }
    if (!wanted.target) return { ok: false, error: 'aimClick requires a target description.' }
    const isCovered = isInFront || (await prepareSurfaceForTarget({ ...wanted, ...windows }))
    const isMeant = targetsController(wanted.target, wanted.userGoal)
    const controllerBounds = isCovered || isMeant ? null : ownBounds()
    const found = await runVisualHomingClick({ ...context, ...wanted, controllerBounds })
    return found.ok ? { ...wanted, ...found, clickActions: clickActionsFromAim(click) } : found
  }
}

/** The place that a model names is only a hint. */
const describeTarget = (click: GroundedClick): Omit<WantedTarget, 'userGoal'> => {
  if (click.type === 'aimClick') {
    const { target, surface = null, surfaceInferred = false } = click
    return { target: target.trim(), surface, surfaceInferred }
  }
  const target = `clickable UI element near capture (${click.x}, ${click.y})`
  return { target, surface: null, surfaceInferred: false }
}

/** Clicks where the pointer is, which by then is on the target. */
export const clickActionsFromAim = ({
  button = 'left',
  double = false,
  afterMs = AFTER_CLICK_MS,
}: GroundedClick): InputAction[] => [
  { type: 'click', button, double },
  { type: 'wait', ms: Math.min(afterMs, LONGEST_AFTER_MS) },
]
