import type { Desk } from '../../runParts/desk'
import type { Run } from '../../runParts/run'

/** What a run works with while it does without computer use. */
export type FallbackRun = Pick<
  Run,
  'chat' | 'models' | 'settingsState' | 'emitStatus' | 'debug' | 'decideAction'
> & {
  desk: Pick<Desk, 'captureScreenshot' | 'executeInputActions' | 'activeWindowInfo' | 'turn'>
}
