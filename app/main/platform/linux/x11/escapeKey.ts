import { ask, type XServer } from './xServer'

const ESCAPE = 0xff1b

const FIRST_CODE = 8
const CODES = 248
const ANY_MODIFIER = 0x8000
const ASYNCHRONOUS = 1

/** From now on the window's program no longer gets the key: each press is told to this connection. Or it gets it again. */
export const takeEscapeKey = async ({ X }: XServer, window: number, isTaken: boolean) => {
  const keys = await ask<number[][]>((answered) =>
    X.GetKeyboardMapping(FIRST_CODE, CODES, answered),
  )
  for (const [at, [symbol]] of keys.entries()) {
    if (symbol !== ESCAPE) continue
    const code = FIRST_CODE + at
    if (isTaken) X.GrabKey(window, 0, ANY_MODIFIER, code, ASYNCHRONOUS, ASYNCHRONOUS)
    else X.UngrabKey(window, code, ANY_MODIFIER)
  }
}
