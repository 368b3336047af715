import { defaultExec } from '../../commands'
import type { Clipboard, SyntheticInput } from '../../desktop'
import { loadSyntheticInput } from '../xlib/syntheticInput'
import { windowList } from '../xlib/windowList'
import { clipboard, selection } from './clipboard'
import { offerConcealedText } from './concealedText'

/**
 * A clipboard and keys with which Control and "v" paste into terminals too. There the chord is for the program that
 * runs in them, and Shift+Insert pastes what is selected. No other program may lose its selection to the agent's
 * text, which is to replace what is selected there.
 */
export const createTerminalPaste = () => {
  /** What the user had selected, from a paste into a terminal until it is given back. */
  let lease: { pasted: string; original: string } | undefined

  const giveSelectionBack = async () => {
    const ended = lease
    lease = undefined
    // Anything else was selected since then.
    if (ended && (await readSelection()) === ended.pasted) await selection.writeText(ended.original)
  }
  const clipboardForTerminals: Clipboard = {
    ...clipboard,
    writeText: async (text) => {
      await giveSelectionBack()
      await clipboard.writeText(text)
    },
    writeConcealedText: async (text) => {
      await giveSelectionBack()
      if (!(await isTerminalInFront())) return clipboard.writeConcealedText(text)
      lease = { pasted: text, original: await readSelection() }
      await offerConcealedText(text, ['CLIPBOARD', 'PRIMARY'])
    },
  }

  const loadInputForTerminals = (): SyntheticInput => {
    const input = loadSyntheticInput()
    return {
      ...input,
      keyTap: (key, modifiers) => {
        const isPaste = key === 'v' && modifiers?.join() === 'control'
        if (lease && isPaste) input.keyTap('insert', ['shift'])
        else input.keyTap(key, modifiers)
      },
    }
  }
  return { clipboard: clipboardForTerminals, loadSyntheticInput: loadInputForTerminals }
}

/** What was selected is worth less than the paste, which a program that hangs would stop. */
const readSelection = () => selection.readText().catch(() => '')

/** Whether the program in front has started another one in a terminal, and not in the one that it runs in itself. */
const isTerminalInFront = async () => {
  const window = await windowList.activeWindow({ accessibilityPermission: false })
  const processId = String(window?.owner?.processId ?? 0)
  const terminalsOf = async (which: '--pid' | '--ppid') => {
    const { stdout } = await defaultExec('ps', [which, processId, '-o', 'tty='])
    return stdout.split('\n').filter((name) => name.startsWith('pts/'))
  }
  const [[own], started] = await Promise.all([terminalsOf('--pid'), terminalsOf('--ppid')])
  return started.some((terminal) => terminal !== own)
}
