import type { InputController } from '../../input/inputController'
import type { Chat } from '../../runParts/chat'
import type { WorkArea } from '../../windows/placement'
import type { WindowManager } from '../../windows/windowManager'
import type { MacWindowOp } from './actionRoute'
import type { ApprovedActionResult } from './result'

const AFTER_OPERATION_MS = 500

type Dependencies = {
  windowManager: Pick<
    WindowManager,
    'revealDesktop' | 'closeForegroundWindow' | 'maximizeForegroundApp'
  >
  workAreas: () => WorkArea
  input: Pick<InputController, 'wait'>
}
/** What was done, or why not. */
type Outcome = { ok: boolean; sentence: string }
export type OperateMacWindows = ReturnType<typeof createOperateMacWindows>

/** Does with the windows of macOS what no key does there. */
export const createOperateMacWindows = ({ windowManager, workAreas, input }: Dependencies) => {
  const revealDesktop = async (): Promise<Outcome> => {
    const { ok } = await windowManager.revealDesktop()
    return { ok, sentence: ok ? 'Revealed the desktop' : "Couldn't reveal the desktop." }
  }
  const close = async (): Promise<Outcome> => {
    const front = await windowManager.closeForegroundWindow()
    if ('absent' in front) return { ok: false, sentence: 'No app window to close.' }
    const window = windowName(front.title)
    return { ok: front.ok, sentence: front.ok ? `Closed ${window}` : `Couldn't close ${window}.` }
  }
  const maximize = async (): Promise<Outcome> => {
    const front = await windowManager.maximizeForegroundApp(workAreas())
    if ('absent' in front) return { ok: false, sentence: 'No app window to maximize.' }
    const { maximized: ok, title } = front
    const window = windowName(title)
    return { ok, sentence: ok ? `Maximized ${window}` : `Couldn't maximize ${window}.` }
  }
  const operate = (action: MacWindowOp) => {
    if (action.type === 'showDesktop') return revealDesktop()
    return action.op === 'close' ? close() : maximize()
  }

  return async (
    chat: Pick<Chat, 'note'>,
    actions: MacWindowOp[],
  ): Promise<ApprovedActionResult> => {
    const lines: string[] = []
    for (const action of actions) {
      const { ok, sentence } = await operate(action)
      if (!ok) {
        await chat.note(sentence)
        return { ok, error: sentence }
      }
      lines.push(sentence)
      await input.wait(AFTER_OPERATION_MS)
    }
    const log = lines.join('; ')
    await chat.note(`Automation: ${log}`)
    return { ok: true, log }
  }
}

const windowName = (title?: string) => title || 'the active window'
