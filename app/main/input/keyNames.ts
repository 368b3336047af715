/** The names that synthetic input takes, each with the other spellings that models use. */
const MODIFIER_SPELLINGS = {
  command: [
    ...['cmd', 'meta', 'super', 'win', 'windows', '⌘', 'meta_l', 'super_l', 'super_r'],
    ...['meta_left', 'meta_right', 'win_left', 'win_right'],
  ],
  control: ['ctrl', 'ctl', '⌃', 'control_l', 'control_left', 'ctrl_left'],
  alt: ['option', '⌥', 'alt_l', 'alt_left', 'option_left'],
  shift: ['⇧', 'shift_l', 'shift_left'],
  right_shift: ['shift_r', 'shift_right'],
  right_alt: ['alt_r', 'alt_gr', 'alt_right', 'option_right'],
  right_control: ['control_r', 'control_right', 'ctrl_right'],
  left_control: [],
}
export const KEY_SPELLINGS = {
  enter: ['return', 'kp_enter', 'numpad_enter'],
  escape: ['esc'],
  delete: ['del'],
  space: ['spacebar'],
  tab: ['iso_left_tab'],
  left: ['arrow_left'],
  right: ['arrow_right'],
  up: ['arrow_up'],
  down: ['arrow_down'],
  pageup: ['pgup', 'prior'],
  pagedown: ['pgdn', 'pgdown', 'next'],
  insert: ['ins'],
  printscreen: ['prtsc', 'prtscr', 'prtscn', 'print', 'sys_req'],
  menu: ['context_menu'],
  capslock: ['caps'],
  scrolllock: [],
  '-': ['minus'],
  '+': ['plus'],
  '=': ['equal', 'equals'],
  _: ['underscore'],
  '/': ['slash'],
  '?': ['question'],
  '\\': ['backslash'],
  '.': ['period'],
  ',': ['comma'],
  ';': ['semicolon'],
  ':': ['colon'],
  "'": ['apostrophe'],
  '"': ['quotedbl'],
  '`': ['grave', 'backquote'],
  '[': ['bracketleft'],
  ']': ['bracketright'],
  '{': ['braceleft'],
  '}': ['braceright'],
  '(': ['parenleft'],
  ')': ['parenright'],
  '<': ['less'],
  '>': ['greater'],
  '!': ['exclam'],
  '@': ['at'],
  '#': ['numbersign'],
  $: ['dollar'],
  '%': ['percent'],
  '^': ['asciicircum'],
  '&': ['ampersand'],
  '*': ['asterisk'],
  '|': ['bar'],
  '~': ['asciitilde'],
  numpad_lock: ['num_lock'],
  'numpad_+': ['kp_add', 'numpad_add'],
  'numpad_-': ['kp_subtract', 'numpad_subtract'],
  'numpad_*': ['kp_multiply', 'numpad_multiply'],
  'numpad_/': ['kp_divide', 'numpad_divide'],
  'numpad_.': ['kp_decimal', 'numpad_decimal'],
  ...Object.fromEntries([...'0123456789'].map((digit) => [`numpad_${digit}`, [`kp_${digit}`]])),
  audio_mute: ['xf86_audio_mute', 'audio_volume_mute'],
  audio_vol_up: ['xf86_audio_raise_volume', 'audio_volume_up'],
  audio_vol_down: ['xf86_audio_lower_volume', 'audio_volume_down'],
  audio_play: ['xf86_audio_play', 'media_play_pause'],
  audio_stop: ['xf86_audio_stop', 'media_stop'],
  audio_next: ['xf86_audio_next', 'media_track_next'],
  audio_prev: ['xf86_audio_prev', 'media_track_previous'],
}

/** "Page_Down" and "page down" are one spelling, but "_" alone is a key. */
const spellingOf = (name: string) =>
  name.length > 1 ? name.toLowerCase().replace(/[\s_]+/g, '') : name.toLowerCase()

/** Each spelling with the name that it stands for. */
const aliasesOf = (spellings: Record<string, string[]>): Record<string, string> =>
  Object.fromEntries(
    Object.entries(spellings).flatMap(([name, others]) =>
      [name, ...others].map((spelling) => [spelling, name]),
    ),
  )
export const MODIFIER_ALIASES = aliasesOf(MODIFIER_SPELLINGS)

// A map, since every plain object has a "constructor", which a model may send.
const namesBySpelling = (aliases: Record<string, string>) =>
  new Map(Object.entries(aliases).map(([spelling, name]) => [spellingOf(spelling), name]))
const MODIFIERS = namesBySpelling(MODIFIER_ALIASES)
const KEYS = namesBySpelling(aliasesOf(KEY_SPELLINGS))

export const isModifier = (name: string) => MODIFIERS.has(spellingOf(name))

/** Each modifier once, by the name that synthetic input takes. Unknown ones are left out, as is "none". */
export const normalizeModifiers = (modifiers?: unknown) => {
  const given = Array.isArray(modifiers) ? modifiers.filter((name) => typeof name === 'string') : []
  const names = new Set(given.flatMap((name) => MODIFIERS.get(spellingOf(name)) ?? []))
  return names.size > 0 ? [...names] : undefined
}

/** The name that synthetic input takes, or an empty text when no key is named. A modifier can be one too. */
export const normalizeKeyName = (key?: string | null) => {
  if (key === ' ') return 'space'
  const name = (key ?? '').trim().toLowerCase()
  const spelling = spellingOf(name)
  return KEYS.get(spelling) ?? MODIFIERS.get(spelling) ?? name
}
