import { type DesktopAgent, type EventChannel, IPC, type RequestChannel } from '../../shared/ipc'
import { MOMENT_MS } from '../../shared/moment'

const ACTS = ['pointerdown', 'pointerup', 'click', 'keydown', 'keyup', 'input', 'change']
const NEVER = Number.NEGATIVE_INFINITY

/**
 * Knows whether what happens now is what the user has just asked for: all that their press does at once, and what
 * comes with the main process's answer to it within a moment. Everything else comes by itself. To be made first, since
 * whoever opens the window has asked for all that it begins with.
 */
export const followWhatIsAskedFor = ({ invoke, on }: DesktopAgent) => {
  /** When the user pressed what has led to this. */
  let pressedAt = NEVER
  /** The last press that has asked the main process for something. It may bring the answer to an earlier one, too. */
  let askedAt = NEVER
  const follow = (cause: number) => {
    pressedAt = cause
    setTimeout(() => {
      pressedAt = NEVER
    })
  }
  follow(performance.now())
  for (const name of ACTS) {
    addEventListener(name, () => follow(performance.now()), { capture: true })
  }

  const followedInvoke = async <Argument, Answer>(
    channel: RequestChannel<Argument, Answer>,
    ...argument: Argument extends void ? [] : [Argument]
  ) => {
    // What the agent asks comes when it likes.
    const isPressed = pressedAt !== NEVER && String(channel) !== IPC.Agent.Step
    if (isPressed) askedAt = pressedAt
    try {
      return await invoke(channel, ...argument)
    } finally {
      follow(isPressed ? askedAt : NEVER)
    }
  }
  const followedOn = <Payload>(
    channel: EventChannel<Payload>,
    listener: (payload: Payload) => void,
  ) =>
    on(channel, (payload) => {
      const isMenu = String(channel) === IPC.Events.MenuCommand
      follow(isMenu ? performance.now() : NEVER)
      listener(payload)
    })
  return {
    isAskedFor: () => performance.now() - pressedAt < MOMENT_MS,
    invoke: followedInvoke,
    on: followedOn,
  }
}
