import type { WantedTarget } from '../aim/prompts'
import { isOnDesktop } from '../goalActions/clickSurface'
import type { SettledWindows } from './settledWindows'

const CONTROLLER_RE = /\bvelmo\s*link\b/i

export type PrepareSurface = ReturnType<typeof createPrepareSurface>

/** Shows where a target should be. Answers whether anything has changed for that, which covers our own window. */
export const createPrepareSurface =
  ({ maximizeForegroundApp, revealDesktop }: SettledWindows) =>
  async (wanted: WantedTarget) => {
    const { target, userGoal, surface, surfaceInferred } = wanted
    if (targetsController(wanted)) return false
    if (surface === 'desktop' || isOnDesktop(target, userGoal)) return revealDesktop()
    // A task bar or dock must not be covered.
    if (surface && !surfaceInferred) return false
    return maximizeForegroundApp()
  }

/** Whether the target may be in our own window. */
export const targetsController = ({
  target,
  userGoal,
}: Pick<WantedTarget, 'target' | 'userGoal'>) => CONTROLLER_RE.test(`${target}\n${userGoal}`)
