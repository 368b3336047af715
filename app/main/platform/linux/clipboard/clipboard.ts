import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { defaultExec } from '../../commands'
import type { Clipboard } from '../../desktop'
import { nextRead, offerConcealedText, readSecret } from './offer'
import { changeOwner } from './selectionOwner'

const TIMEOUT_MS = 5000
/** A run's model reads it, and can ask its user to see to that program. */
const UNREADABLE =
  'The clipboard cannot be read. The program in which something was copied last may hang.'

/** One of the two places where texts wait to be pasted. What `writeText` puts there outlives the program. */
const createPlace = (name: 'CLIPBOARD' | 'PRIMARY') => {
  const place = ['-selection', name.toLowerCase()]

  /** Empty when nothing of that kind is there, but fails for any other reason: the user would lose what they copied. */
  const read = async (kind: string) => {
    const { ok, error, stdout } = await defaultExec('xclip', [...place, '-out', '-target', kind])
    if (ok) return stdout
    if (error.message.includes('not available')) return ''
    throw new Error(UNREADABLE, { cause: error })
  }
  const write = async (text: string) => {
    // The program stays behind to hand the text out. Otherwise it would keep our pipes, and end with Ctrl+C in our
    // terminal.
    const xclip = spawn('xclip', [...place, '-in'], {
      stdio: ['pipe', 'ignore', 'ignore'],
      detached: true,
      timeout: TIMEOUT_MS,
    })
    // The exit code tells of a program that ends early.
    xclip.stdin.on('error', () => {})
    xclip.stdin.end(text)
    const [failure] = await once(xclip, 'exit').catch((error) => [error])
    if (failure !== 0) throw new Error('Nothing can be put on the clipboard.', { cause: failure })
  }
  return {
    readText: async () => {
      const kinds = await read('TARGETS')
      // Some programs hand out an image even when asked for text.
      return kinds === '' || kinds.includes('STRING') ? read('UTF8_STRING') : ''
    },
    writeText: (text: string) => changeOwner(name, () => write(text)),
  }
}

const copied = createPlace('CLIPBOARD')
/** Holds what was copied. */
export const clipboard = {
  ...copied,
  readText: async () => (await readSecret()) ?? copied.readText(),
  writeConcealedText: (text) => offerConcealedText(text, ['CLIPBOARD']),
  nextRead,
} satisfies Clipboard
/** Holds what was selected last, in whichever program. */
export const selection = createPlace('PRIMARY')
