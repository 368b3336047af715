import type { DesktopAgent } from '../../shared/ipc'
import { followWhatIsAskedFor } from '../keyboard/askedFor'
import { guardPresses } from '../keyboard/guardPresses'
import { moveInSteps } from '../look/moveInSteps'
import { withDrawableTexts } from './drawableTexts'
import { installRendererErrorReporting } from './rendererErrors'

declare const desktopAgent: DesktopAgent

/** What every page begins with, before it shows anything. Answers its way to the main process. */
export const beginPage = (): DesktopAgent => {
  const { invoke, on, isAskedFor } = followWhatIsAskedFor(withDrawableTexts(desktopAgent))
  guardPresses({ isAskedFor })
  moveInSteps()
  installRendererErrorReporting({ invoke })
  return { invoke, on }
}
