/** The names that synthetic input takes, each with the spellings that models use for it. */
const MODIFIER_SPELLINGS = {
  command: ['command', 'cmd', 'meta', 'super', 'win', 'windows', '⌘'],
  control: ['control', 'ctrl', 'ctl', '⌃'],
  alt: ['alt', 'option', '⌥'],
  shift: ['shift', '⇧'],
  right_shift: ['right_shift'],
  right_alt: ['right_alt'],
  right_control: ['right_control'],
  left_control: ['left_control'],
}

// These are maps, since a model may send "constructor", which every object has.
export const MODIFIER_ALIASES = new Map(
  Object.entries(MODIFIER_SPELLINGS).flatMap(([name, spellings]) =>
    spellings.map((spelling) => [spelling, name] as const),
  ),
)
const KEY_ALIASES = new Map([
  ['spacebar', 'space'],
  ['return', 'enter'],
  ['esc', 'escape'],
  ['del', 'delete'],
])

/** Each modifier once, by the name that synthetic input takes. Unknown ones are left out, as is "none". */
export const normalizeModifiers = (modifiers?: unknown) => {
  const given = Array.isArray(modifiers) ? modifiers.filter((name) => typeof name === 'string') : []
  const spellings = given.map((name) => name.trim().toLowerCase().replace(/\s+/g, '_'))
  const names = new Set(spellings.flatMap((spelling) => MODIFIER_ALIASES.get(spelling) ?? []))
  return names.size > 0 ? [...names] : undefined
}

/** The name that synthetic input takes, or an empty text when no key is named. */
export const normalizeKeyName = (key?: string | null) => {
  if (key === ' ') return 'space'
  const name = (key ?? '').trim().toLowerCase()
  return KEY_ALIASES.get(name) ?? name
}
