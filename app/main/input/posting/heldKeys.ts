type Toggle = (key: string, direction: 'down' | 'up') => void

/** Presses keys in order and, whatever happens, releases those that were pressed, the last one first. */
export const whileHeld = async (
  toggle: Toggle,
  [key, ...others]: string[],
  action: () => void | Promise<void>,
): Promise<void> => {
  if (key === undefined) return action()
  toggle(key, 'down')
  try {
    await whileHeld(toggle, others, action)
  } finally {
    toggle(key, 'up')
  }
}
