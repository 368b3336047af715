const DESTRUCTIVE_WORDS =
  /\b(delete|remove|trash|discard|uninstall|erase|format|wipe|close|quit|shut\s*down|sign\s*out|log\s*out)\b/i

/** Whether a button, a step or a goal names something that may be hard to undo. */
export const isDestructiveTarget = (text?: string | null) => DESTRUCTIVE_WORDS.test(text ?? '')
