import { createInputController } from '../main/input/inputController'
import { createInputHookProcess } from '../main/input/inputHookProcess'
import { createInputMonitor } from '../main/input/inputMonitor'
import { createTurnTaking } from '../main/input/turnTaking'
import type { SyntheticInput } from '../main/platform/desktop'
import type { Platform } from '../main/platform/platform'
import { createCaptureScreen } from '../main/screen/captureScreen'
import type { Debug } from '../main/state/debugLog'
import { waitUntil } from './waitUntil'

type Options = { debug?: Debug }

export type Hands = Awaited<ReturnType<typeof startHands>>

/** The agent's eyes and hands on a real desktop, connected as in the program and in the agent's turn. */
export const startHands = async (platform: Platform, { debug = () => {} }: Options = {}) => {
  let isListening = false
  const posted: number[] = []
  const turn = createTurnTaking()
  const hook = createInputHookProcess({
    appPath: '.',
    debug: (tag, data) => {
      isListening ||= tag === 'input.hookStarted'
      debug(tag, data)
    },
    onStartFailed: turn.stop,
  })
  const monitor = createInputMonitor({ hook, onInterrupt: turn.interrupt, debug, graceMs: 0 })
  const controller = createInputController({
    ...{ turn, monitor, cursor: platform.screen.getCursorScreenPoint },
    loadSyntheticInput: () => noteTimes(platform.loadSyntheticInput(), posted),
    clipboard: platform.clipboard,
  })
  const { captureDisplay, describeDisplay } = createCaptureScreen(platform)

  turn.arm()
  monitor.arm()
  await waitUntil('the hook listens', () => isListening)
  return {
    ...{ turn, hook, monitor, controller },
    /** When each event of mouse and keyboard was posted. */
    posted,
    look: () => captureDisplay(describeDisplay(platform.screen.getPrimaryDisplay())),
    end: () => {
      monitor.disarm()
      turn.disarm()
    },
  }
}

const noteTimes = (input: SyntheticInput, times: number[]) =>
  new Proxy(input, {
    get: (_, name: keyof SyntheticInput) => {
      const operation = input[name]
      return (...given: never[]) => {
        times.push(performance.now())
        return Reflect.apply(operation, input, given)
      }
    },
  })
