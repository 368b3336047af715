import koffi from 'koffi'

const xkbcommon = koffi.load('libxkbcommon.so.0')
const symbolOfName = xkbcommon.func('uint32_t xkb_keysym_from_name(const char*, int)')
const symbolOfCharacter = xkbcommon.func('uint32_t xkb_utf32_to_keysym(uint32_t)')
export const toLower: (symbol: number) => number = xkbcommon.func(
  'uint32_t xkb_keysym_to_lower(uint32_t)',
)
export const toUpper: (symbol: number) => number = xkbcommon.func(
  'uint32_t xkb_keysym_to_upper(uint32_t)',
)

const IGNORING_CASE = 1

/** The keys that the system calls something else. */
const SYSTEM_NAMES = new Map([
  ['enter', 'Return'],
  ['pageup', 'Prior'],
  ['pagedown', 'Next'],
  ['printscreen', 'Print'],
  ['capslock', 'Caps_Lock'],
  ['scrolllock', 'Scroll_Lock'],
  ['numlock', 'Num_Lock'],
  ['numpad_lock', 'Num_Lock'],
  ['numpad_+', 'KP_Add'],
  ['numpad_-', 'KP_Subtract'],
  ['numpad_*', 'KP_Multiply'],
  ['numpad_/', 'KP_Divide'],
  ['numpad_.', 'KP_Decimal'],
  ['shift', 'Shift_L'],
  ['right_shift', 'Shift_R'],
  ['control', 'Control_L'],
  ['left_control', 'Control_L'],
  ['right_control', 'Control_R'],
  ['alt', 'Alt_L'],
  ['right_alt', 'Alt_R'],
  ['command', 'Super_L'],
  ['audio_mute', 'XF86AudioMute'],
  ['audio_vol_up', 'XF86AudioRaiseVolume'],
  ['audio_vol_down', 'XF86AudioLowerVolume'],
  ['audio_play', 'XF86AudioPlay'],
  ['audio_stop', 'XF86AudioStop'],
  ['audio_next', 'XF86AudioNext'],
  ['audio_prev', 'XF86AudioPrev'],
])

/** The system's number for a key by its name, or for a character. */
export const symbolOf = (key: string): number => {
  const name = SYSTEM_NAMES.get(key) ?? key.replace('numpad_', 'KP_')
  const isCharacter = [...key].length === 1
  const symbol = isCharacter
    ? symbolOfCharacter(key.codePointAt(0))
    : symbolOfName(name, IGNORING_CASE)
  if (!symbol) throw new Error(`unknown key: ${key}`)
  return symbol
}
