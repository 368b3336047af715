import { eventMask, type SelectionEvent, type XClient, type XEvent } from 'x11'
import { ask, askAtoms, connect } from '../x11/xServer'
import { createSecretReader } from './secretReader'

const ATOMS = [
  'ATOM',
  'CLIPBOARD',
  'INTEGER',
  'PRIMARY',
  'TARGETS',
  'TIMESTAMP',
  'UTF8_STRING',
] as const
/** Histories leave out what says that it is a secret. */
const HINT = 'x-kde-passwordManagerHint'

/** The server takes no more at once. */
const PART_BYTES = 1 << 17
const REPLACE = 0
const APPEND = 2

let onRead = () => {}
/** Settles when a program next gets a concealed text. */
export const nextRead = () =>
  new Promise<void>((resolve) => {
    onRead = resolve
  })

type Atoms = Awaited<ReturnType<typeof askAtoms<(typeof ATOMS)[number]>>>
type Content = { type: number } & ({ format: 8; data: Buffer } | { format: 32; data: number[] })

type Place = 'CLIPBOARD' | 'PRIMARY'
/** What programs can have, under the names by which they ask for it: "text/uri-list". */
export type Offered = Record<string, Buffer>

/** Puts a text that histories leave out on the clipboard, and perhaps where selected texts are. */
export const offerConcealedText = async (text: string, places: Place[]) => {
  await offer(concealed(text), places)
}
const concealed = (text: string): Offered => {
  const utf8 = Buffer.from(text)
  const latin1 = Buffer.from(text, 'latin1')
  return {
    UTF8_STRING: utf8,
    TEXT: utf8,
    'text/plain;charset=utf-8': utf8,
    [HINT]: Buffer.from('secret'),
    ...(latin1.toString('latin1') === text && { STRING: latin1 }),
  }
}

let secret: { text: string; isThere: () => Promise<boolean> } | undefined
/** Puts a text on the clipboard that only this window can read, while it is in front. Many histories heed no mark. */
export const offerSecret = async (text: string, reader: number) => {
  const { isThere } = await offer(concealed(text), ['CLIPBOARD'], reader)
  secret = { text, isThere }
}
/** The secret text while it is on the clipboard, and null afterwards. */
export const readSecret = async () => {
  if (secret && !(await secret.isThere())) secret = undefined
  return secret?.text ?? null
}

/**
 * Puts something on the clipboard. It stays until another program puts something else there, or until this one ends:
 * then `ended` settles. Only the window `reader` gets it, if there is one.
 */
export const offer = async (offered: Offered, places: Place[], reader?: number) => {
  const { X, root, lost } = await connect()

  const takePlaces = async () => {
    const atoms = await askAtoms(X, ATOMS)
    const names = await askAtoms(X, Object.keys(offered))
    const window = X.AllocID()
    X.CreateWindow(window, root, 0, 0, 1, 1)
    const time = await askTime(X, window, atoms)
    const contents = contentsOf(offered, names, time, atoms)
    const about = [atoms.TARGETS, atoms.TIMESTAMP, names[HINT]]
    const isReader = reader ? await createSecretReader(X, root, reader) : null
    const give = async (request: Request) => {
      const { requestor, target } = request
      const isAbout = about.includes(target)
      const mayHave = isAbout || !isReader || (await isReader(requestor))
      const content = mayHave ? contents.get(target) : undefined
      answer(X, request, content)
      if (content && !isAbout) onRead()
    }
    X.on('event', (event: SelectionEvent) => {
      if (event.name === 'SelectionClear' && event.selection === atoms.CLIPBOARD) X.terminate()
      // The program that asks may end before it has its answer.
      if (event.name === 'SelectionRequest') give(event).catch(() => {})
    })
    for (const place of places) {
      X.SetSelectionOwner(window, atoms[place], time)
      const owner = await ask<number>((answered) => X.GetSelectionOwner(atoms[place], answered))
      if (owner !== window) throw new Error('another program has just taken the clipboard')
    }
    const findOwner = () =>
      ask<number>((answered) => X.GetSelectionOwner(atoms.CLIPBOARD, answered))
    return async () => (await findOwner()) === window
  }
  try {
    const isOwner = await Promise.race([lost, takePlaces()])
    X.stream.unref()
    return {
      ended: lost.catch(() => {}),
      isThere: () => Promise.race([lost, isOwner()]).catch(() => false),
    }
  } catch (error) {
    X.terminate()
    throw error
  }
}

/** Asks the server for its time, which it tells with each change of a property. */
const askTime = (X: XClient, window: number, atoms: Atoms) =>
  new Promise<number>((resolve) => {
    X.on('event', ({ name, time = 0 }: XEvent) => {
      if (name === 'PropertyNotify') resolve(time)
    })
    X.ChangeWindowAttributes(window, { eventMask: eventMask.PropertyChange })
    X.ChangeProperty(REPLACE, window, atoms.TIMESTAMP, atoms.INTEGER, 32, [])
  })

const contentsOf = (
  offered: Offered,
  names: Record<string, number>,
  time: number,
  atoms: Atoms,
) => {
  const contents = new Map<number, Content>([
    [atoms.TIMESTAMP, { type: atoms.INTEGER, format: 32, data: [time] }],
  ])
  for (const [name, data] of Object.entries(offered)) {
    const target = names[name] ?? 0
    // This name stands for a text of whichever kind.
    contents.set(target, { type: name === 'TEXT' ? atoms.UTF8_STRING : target, format: 8, data })
  }
  const targets = [atoms.TARGETS, ...contents.keys()]
  return contents.set(atoms.TARGETS, { type: atoms.ATOM, format: 32, data: targets })
}

type Request = Extract<SelectionEvent, { name: 'SelectionRequest' }>

/** An answer without a content is a refusal. */
const answer = (X: XClient, request: Request, content: Content | undefined) => {
  const { requestor, selection, target, time } = request
  // Very old programs name no property.
  const property = request.property || target
  if (content) write(X, requestor, property, content)
  const notice = { requestor, selection, target, time, property: content ? property : 0 }
  X.SendEvent(requestor, 0, 0, { name: 'SelectionNotify', ...notice })
}

const write = (X: XClient, window: number, property: number, { type, format, data }: Content) => {
  X.ChangeProperty(REPLACE, window, property, type, format, data.slice(0, PART_BYTES))
  for (let at = PART_BYTES; at < data.length; at += PART_BYTES) {
    X.ChangeProperty(APPEND, window, property, type, format, data.slice(at, at + PART_BYTES))
  }
}
