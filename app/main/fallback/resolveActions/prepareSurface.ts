import type { Wanted } from '../aim/aim'
import { isOnDesktop } from '../goalActions/clickSurface'

const CONTROLLER_RE = /\bvelmo\s*link\b/i

type Dependencies = {
  maximizeForegroundApp: () => Promise<boolean>
  revealDesktop: () => Promise<boolean>
}

/** Shows where a target should be. Answers whether anything has changed for that, which covers our own window. */
export const createPrepareSurface =
  ({ maximizeForegroundApp, revealDesktop }: Dependencies) =>
  async (wanted: Wanted) => {
    const { target, userGoal, surface, surfaceInferred } = wanted
    if (targetsController(wanted)) return false
    if (surface === 'desktop' || isOnDesktop(target, userGoal)) return revealDesktop()
    // A task bar or dock must not be covered.
    if (surface && !surfaceInferred) return false
    return maximizeForegroundApp()
  }

/** Whether the target may be in our own window. */
export const targetsController = ({ target, userGoal }: Pick<Wanted, 'target' | 'userGoal'>) =>
  CONTROLLER_RE.test(`${target}\n${userGoal}`)
