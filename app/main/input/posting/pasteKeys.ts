import { win32 } from 'node:path'
import type { WindowList } from '../../platform/desktop'
import { GET_WINDOWS_OPTIONS } from '../../windows/foregroundCheck'

type Chord = [key: string, modifier: string]

/** Programs of Windows in which Control and "v" does not paste, such as the terminal of Git Bash. */
const WITH_INSERT = ['mintty', 'putty', 'kitty', 'emacs', 'gvim']

/** Answers the keys with which the program in front pastes. On Linux the platform knows better. */
export const createPasteKeys =
  ({ activeWindow }: Pick<WindowList, 'activeWindow'>) =>
  async (platform: string): Promise<Chord> => {
    if (platform === 'darwin') return ['v', 'command']
    // Together with the Windows key it would open the clipboard's history.
    const usual: Chord = ['v', 'control']
    if (platform !== 'win32') return usual
    const front = await activeWindow(GET_WINDOWS_OPTIONS).catch(() => undefined)
    const program = win32.basename(front?.owner?.path?.toLowerCase() ?? '', '.exe')
    return WITH_INSERT.includes(program) ? ['insert', 'shift'] : usual
  }
