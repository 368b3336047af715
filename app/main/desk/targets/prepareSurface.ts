import type { WantedTarget } from '../aim/prompts'
import { isOnDesktop } from '../goalActions/clickSurface'
import type { SettledWindows } from './settledWindows'

const CONTROLLER_RE = /\bvelmo\s*link\b/i

/** Shows the place where a target should be. Answers whether the screen has changed, which covers our own window. */
export const prepareSurfaceForTarget = async ({
  target,
  userGoal,
  surface,
  surfaceInferred,
  maximizeForegroundApp,
  revealDesktop,
}: WantedTarget & Partial<SettledWindows>): Promise<boolean> => {
  if (targetsController(target, userGoal)) return false
  if (surface === 'desktop' || isOnDesktop(target, userGoal)) {
    const revealed = await revealDesktop?.()
    return revealed?.ok === true
  }
  // A task bar or dock must not be covered.
  if (surface && !surfaceInferred) return false
  const front = await maximizeForegroundApp?.()
  return front?.maximized === true
}

/** Whether the target may be in our own window. */
export const targetsController = (target?: string | null, userGoal?: string | null) =>
  CONTROLLER_RE.test([target, userGoal].join('\n'))
