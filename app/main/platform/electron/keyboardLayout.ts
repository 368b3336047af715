import koffi from 'koffi'
import type { UiohookKey } from 'uiohook-napi'

/** A key of the keyboard, by what an American one has on it. */
export type KeyPlace = keyof typeof UiohookKey
/**
 * Finds the key for a letter, a digit or a name such as "enter" in the layout that the user has chosen. A Russian one
 * types no "v" at all, and still has a key for Ctrl+V. Null where the input library finds it by itself.
 */
export type FindKey = (key: string) => KeyPlace | null
export type KeyboardLayout = {
  findKey: FindKey
  /** Whether a digit takes Shift, as on French keyboards. */
  isShifted: (digit: string) => boolean
}

export const loadLayout = (): KeyboardLayout => {
  if (process.platform !== 'darwin') return loadWindowsLayout()
  const readTypedWithCommand = loadMacLayout()
  return {
    findKey: findOnMac(readTypedWithCommand),
    isShifted: (digit) => !readTypedWithCommand().includes(digit),
  }
}

const loadWindowsLayout = (): KeyboardLayout => {
  /** Answers the key, and above its eight bits what has to be held. */
  const scan = koffi.load('user32.dll').func('int16_t __stdcall VkKeyScanW(uint16_t)')
  const NO_KEY = -1
  const SHIFT = 1
  const scanFor = (character: string): number => scan(character.charCodeAt(0))
  return {
    findKey: (key) => {
      // Windows gives the number of another key for this one, and the library would press that.
      if (key === 'printscreen') return 'PrintScreen'
      // Windows knows the keys for shortcuts by their American letters wherever the layout has none.
      return key.length === 1 && scanFor(key) === NO_KEY ? americanPlace(key) : null
    },
    isShifted: (digit) => scanFor(digit) >> 8 === SHIFT,
  }
}

const americanPlace = (character: string) => character.toUpperCase() as KeyPlace

/** The keys of a Mac in the order of their numbers. Number 10 is missing on American keyboards. */
const MAC_KEYS = [
  ...['A', 'S', 'D', 'F', 'H', 'G', 'Z', 'X', 'C', 'V', null, 'B', 'Q', 'W', 'E', 'R', 'Y', 'T'],
  ...['1', '2', '3', '4', '6', '5', 'Equal', '9', '7', 'Minus', '8', '0', 'BracketRight', 'O'],
  ...['U', 'BracketLeft', 'I', 'P', null, 'L', 'J', 'Quote', 'K', 'Semicolon', 'Backslash'],
  ...['Comma', 'Slash', 'N', 'M', 'Period'],
] as (KeyPlace | null)[]

/**
 * On a French keyboard the key with the American "A" types a "q", and would quit the program in front. Layouts without
 * Latin letters have them while Command is held.
 */
export const findOnMac =
  (readTypedWithCommand: () => string[]): FindKey =>
  (key) =>
    key.length === 1 ? (MAC_KEYS[readTypedWithCommand().indexOf(key)] ?? americanPlace(key)) : null

const COMMAND = 1
const AS_SHOWN = 3
const NO_DEAD_KEYS = 1

/** Answers what each key types in the present layout. */
const loadMacLayout = () => {
  const frameworks = '/System/Library/Frameworks'
  const carbon = koffi.load(`${frameworks}/Carbon.framework/Carbon`)
  const foundation = koffi.load(`${frameworks}/CoreFoundation.framework/CoreFoundation`)
  const copyLayout = carbon.func('void *TISCopyCurrentKeyboardLayoutInputSource()')
  const readProperty = carbon.func('void *TISGetInputSourceProperty(void *, void *)')
  const keysProperty = koffi.decode(carbon.symbol('kTISPropertyUnicodeKeyLayoutData'), 'void *')
  const readKeyboardType = carbon.func('uint8_t LMGetKbdType()')
  const translate = carbon.func(
    'int32_t UCKeyTranslate(void *, uint16_t, uint16_t, uint32_t, uint32_t, uint32_t, void *, unsigned long, void *, void *)',
  )
  const readBytes = foundation.func('void *CFDataGetBytePtr(void *)')
  const release = foundation.func('void CFRelease(void *)')

  return () => {
    const layout = copyLayout()
    const keys = readBytes(readProperty(layout, keysProperty))
    const how = [AS_SHOWN, COMMAND, readKeyboardType(), NO_DEAD_KEYS] as const
    const typed = MAC_KEYS.map((_, key) => {
      const [deadKeys, length, text] = [Buffer.alloc(4), Buffer.alloc(8), Buffer.alloc(8)]
      translate(keys, key, ...how, deadKeys, text.length / 2, length, text)
      return text.toString('utf16le', 0, 2)
    })
    release(layout)
    return typed
  }
}
