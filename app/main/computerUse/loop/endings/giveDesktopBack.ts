import type { TurnTaking } from '../../../input/turnTaking'

/**
 * Ends the agent's turns, but waits for the end of a turn that the user has now: the main window then comes to the
 * front, and would take the keyboard from somebody at work in another program. After this, the user's input holds up
 * nothing.
 */
export const giveDesktopBack = async (turn: Pick<TurnTaking, 'whenAiActs' | 'disarm'>) => {
  await turn.whenAiActs()
  turn.disarm()
}
