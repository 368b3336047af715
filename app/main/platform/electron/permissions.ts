/** What a browser gives every page without asking the user. */
const FOR_ALL = ['clipboard-sanitized-write', 'fullscreen', 'pointerLock']

/**
 * Whether a page gets what it asks for: nobody asks the user, and Electron would give it everything. Frames ask by
 * themselves to open an address outside, which starts a program.
 */
export const isPermitted = (permission: string, outside = '') =>
  permission === 'openExternal' ? /^mailto:/i.test(outside) : FOR_ALL.includes(permission)
