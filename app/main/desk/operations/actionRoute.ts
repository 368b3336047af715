import type { InputAction } from '../../input/inputAction'

export type ActionRoute = 'openUrl' | 'launchApp' | 'macWindowOp' | 'pipeline'

/** Chooses what carries out a batch: the system itself where it can, else, as for mixed batches, the pipeline. */
export const inputActionRoute = (
  actions: InputAction[],
  platform: string = process.platform,
): ActionRoute => {
  if (actions.length === 0) return 'pipeline'
  if (actions.every(isOpenUrl)) return 'openUrl'
  if (['win32', 'darwin'].includes(platform) && actions.every(isLaunchApp)) return 'launchApp'
  if (platform === 'darwin' && actions.every(isMacWindowOp)) return 'macWindowOp'
  return 'pipeline'
}

export const isOpenUrl = (action: InputAction) => action.type === 'openUrl'
export const isLaunchApp = (action: InputAction) => action.type === 'launchApp'
export type MacWindowOp = Extract<InputAction, { type: 'showDesktop' | 'windowOp' }>
/** Whether macOS has no key for an action. To minimize a window it has one. */
export const isMacWindowOp = (action: InputAction): action is MacWindowOp =>
  action.type === 'showDesktop' || (action.type === 'windowOp' && action.op !== 'minimize')
