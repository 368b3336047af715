import type { TurnTaking } from '../../../input/turnTaking'

/**
 * For a run that needs the desktop no more. The main window then comes to the front, and would take the keyboard from
 * a user who is at work in another program. From here on, whatever they do holds up nothing.
 */
export const giveDesktopBack = async (turn: Pick<TurnTaking, 'whenAiActs' | 'disarm'>) => {
  await turn.whenAiActs()
  turn.disarm()
}
