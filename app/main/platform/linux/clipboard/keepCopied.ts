import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { promisify } from 'node:util'

/** A program that hangs does not even say what it has. */
const KINDS_TIMEOUT_MS = 2000
/**
 * For all kinds together. Some programs only make a picture once it is asked for, which takes seconds for a large
 * photo.
 */
const CONTENTS_TIMEOUT_MS = 10_000
const MOST_BYTES = 100_000_000

const read = async (kind: string, signal: AbortSignal) => {
  const args = ['-selection', 'clipboard', '-out', '-target', kind]
  const options = { encoding: 'buffer', signal, maxBuffer: MOST_BYTES } as const
  // A program may offer what it cannot give, or hang. The user keeps the rest.
  const answer = await promisify(execFile)('xclip', args, options).catch(() => null)
  return answer?.stdout ?? Buffer.alloc(0)
}

/** The kinds that only say something of the content, or ask for something to be done with it. */
const NO_CONTENT = /^(TARGETS|MULTIPLE|TIMESTAMP|DELETE|SAVE_TARGETS|INSERT_\w+)$/
const TEXT = /^(UTF8_STRING|COMPOUND_TEXT|STRING|TEXT|text\/plain.*)$/

/**
 * Keeps copied files, pictures and whatever else is no plain text, in all the kinds in which programs can have it. Null
 * where there is only text. The answer gives it back.
 */
export const createKeepCopied =
  ({ holder }: { holder: string }) =>
  async () => {
    const offered = String(await read('TARGETS', AbortSignal.timeout(KINDS_TIMEOUT_MS))).split('\n')
    const contents = offered.filter((kind) => kind && !NO_CONTENT.test(kind))
    if (contents.every((kind) => TEXT.test(kind))) return null
    // The program that has copied a picture would turn it into each of a dozen kinds.
    const isSpare = (kind: string) => kind.startsWith('image/') && kind !== 'image/png'
    const kinds = contents.includes('image/png')
      ? contents.filter((kind) => !isSpare(kind))
      : contents
    const copied: Record<string, string> = {}
    const signal = AbortSignal.timeout(CONTENTS_TIMEOUT_MS)
    for (const kind of kinds) copied[kind] = (await read(kind, signal)).toString('base64')

    return async () => {
      const program = spawn(process.execPath, [holder], {
        stdio: ['pipe', 'pipe', 'ignore'],
        detached: true,
      })
      program.stdin.on('error', () => {})
      program.stdin.end(JSON.stringify(copied))
      const isReady = await Promise.race([
        once(program.stdout, 'data').then(() => true),
        once(program, 'exit').then(() => false),
      ])
      if (!isReady) throw new Error('Nothing can be put on the clipboard.')
      program.stdout.destroy()
      program.unref()
    }
  }
