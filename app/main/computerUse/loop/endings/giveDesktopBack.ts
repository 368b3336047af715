import type { Run } from '../../../runParts/run'

/**
 * Ends the agent's turns, but waits for the end of a turn that the user has now: the main window then comes to the
 * front, and would take the keyboard from somebody at work in another program. They can read meanwhile how the run went.
 * After this, the user's input holds up nothing.
 */
export const giveDesktopBack = async ({ chat, desk }: Pick<Run, 'chat' | 'desk'>) => {
  chat.tellOfMessages()
  await desk.turn.whenAiActs()
  desk.turn.disarm()
}
