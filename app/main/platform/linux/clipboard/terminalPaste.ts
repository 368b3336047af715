import { defaultExec } from '../../commands'
import type { Clipboard, SyntheticInput } from '../../desktop'
import { isOverviewOpen } from '../windows/overview'
import { loadSyntheticInput } from '../xlib/syntheticInput'
import { windowList } from '../xlib/windowList'
import { getXDisplay } from '../xlib/xDisplay'
import { clipboard, selection } from './clipboard'
import { createKeepCopied } from './keepCopied'
import { offerConcealedText, offerSecret } from './offer'

/** In these, Control and "v" scrolls, or takes the next key as it is. Shift+Insert pastes as in a terminal. */
const LIKE_TERMINALS = ['Emacs', 'Gvim', 'Xedit']

/**
 * Lets Control and "v" paste into terminals, too. There the chord is for the program that runs in them, and Shift+Insert
 * pastes what is selected. In other programs the selection stays as it is, since the agent's text is to replace it.
 */
export const createTerminalPaste = ({ holder }: { holder: string }) => {
  const keepCopied = createKeepCopied({ holder })
  /** What the user had selected, from a paste into a terminal until it is given back. */
  let lease: { pasted: string; original: string } | undefined

  const giveSelectionBack = async () => {
    const ended = lease
    lease = undefined
    // Any other text was selected since then, and stays.
    if (ended && (await readSelection()) === ended.pasted) await selection.writeText(ended.original)
  }
  const clipboardForTerminals: Clipboard = {
    ...clipboard,
    writeText: async (text) => {
      await giveSelectionBack()
      await clipboard.writeText(text)
    },
    keepOthers: async () => {
      const giveBack = await keepCopied()
      return (
        giveBack &&
        (async () => {
          await giveSelectionBack()
          await giveBack()
        })
      )
    },
    writeConcealedText: async (text) => {
      await giveSelectionBack()
      if (!(await isTerminalInFront())) return clipboard.writeConcealedText(text)
      lease = { pasted: text, original: await readSelection() }
      await offerConcealedText(text, ['CLIPBOARD', 'PRIMARY'])
    },
  }

  const writeSecret = async (text: string) => {
    const window = await windowList.activeWindow({ accessibilityPermission: false })
    // Any program can read what is selected.
    if (!window || (await isTerminalInFront()))
      return clipboardForTerminals.writeConcealedText(text)
    await giveSelectionBack()
    await offerSecret(text, window.id)
  }

  const loadInputForTerminals = (): SyntheticInput => {
    const input = loadSyntheticInput()
    return {
      ...input,
      keyTap: (key, modifiers) => {
        const isPaste = key === 'v' && modifiers?.join() === 'control'
        // GNOME's overview takes the first key only as a sign to begin a search. This one does nothing else there.
        if (isPaste && isOverviewOpen()) input.keyTap('j', ['control'])
        if (lease && isPaste) input.keyTap('insert', ['shift'])
        else input.keyTap(key, modifiers)
      },
    }
  }
  return {
    clipboard: { ...clipboardForTerminals, writeSecret },
    loadSyntheticInput: loadInputForTerminals,
  }
}

/** A program that hangs must not keep the agent from pasting, so its selection counts as empty. */
const readSelection = () => selection.readText().catch(() => '')

/** Whether the program in front has started another one in a terminal, and not in the one that it runs in itself. */
const isTerminalInFront = async () => {
  const window = await windowList.activeWindow({ accessibilityPermission: false })
  if (window && isDialog(window.id)) return false
  if (LIKE_TERMINALS.includes(window?.owner?.name ?? '')) return true
  const processId = String(window?.owner?.processId ?? 0)
  const terminalsOf = async (which: '--pid' | '--ppid') => {
    const { stdout } = await defaultExec('ps', [which, processId, '-o', 'tty='])
    return stdout.split('\n').filter((name) => name.startsWith('pts/'))
  }
  const [[own], started] = await Promise.all([terminalsOf('--pid'), terminalsOf('--ppid')])
  return started.some((terminal) => terminal !== own)
}

/**
 * Whether a window belongs to another one that is seen. Also those of terminals have fields in place of a terminal. Qt
 * gives a terminal that drops down to the window that leads the program, and never shows.
 */
const isDialog = (id: number) => {
  const { readProperty } = getXDisplay()
  const [owner] = readProperty(id, 'WM_TRANSIENT_FOR')
  return owner !== undefined && owner !== readProperty(id, 'WM_CLIENT_LEADER')[0]
}
