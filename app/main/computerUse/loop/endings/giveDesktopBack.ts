import type { TurnTaking } from '../../../input/turnTaking'

/**
 * Ends the agent's turns, once the user's present one is over: the main window then comes to the front, and would
 * take the keyboard from a user who is at work in another program. From here on, whatever they do holds up nothing.
 */
export const giveDesktopBack = async (turn: Pick<TurnTaking, 'whenAiActs' | 'disarm'>) => {
  await turn.whenAiActs()
  turn.disarm()
}
