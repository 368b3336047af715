/** What `read` gives, or null where it fails. */
export const orNull = <Content>(read: () => Content) => {
  try {
    return read()
  } catch {
    return null
  }
}
