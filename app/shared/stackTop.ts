/** The heading of an error and its top frames in one line. */
export const stackTop = (stack: unknown) =>
  typeof stack === 'string' ? stack.split('\n').slice(0, 3).join(' | ') : null
