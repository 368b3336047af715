const NOT_ALLOWED =
  "VelmoLink may not write to its data folder, so this couldn't be saved. Allow it to and try again."
const SENTENCES: Record<string, string> = {
  ENOSPC: "The disk is full, so this couldn't be saved. Free some space and try again.",
  EDQUOT: "Your space on the disk is used up, so this couldn't be saved. Free some and try again.",
  EROFS: "The disk is write-protected, so this couldn't be saved. Make it writable and try again.",
  EBUSY: "Another program is using the file, so this couldn't be saved. Try again in a moment.",
  EACCES: NOT_ALLOWED,
  EPERM: NOT_ALLOWED,
  // Node says so of a missing folder that it may not make.
  ENOENT: NOT_ALLOWED,
}
const DISK_FAILED =
  "The disk failed, so this couldn't be saved. Try again, or restart the computer if that doesn't help."

/** Its message tells the user what to do about the disk, which may work again later. */
export class SaveError extends Error {}

/** An error of the disk as its user reads it. Its code stays, and the error itself is the cause. */
export const asSaveError = (cause: unknown) => {
  const { code = '' } = cause as { code?: string }
  return Object.assign(new SaveError(SENTENCES[code] ?? DISK_FAILED, { cause }), { code })
}
