const SENTENCES: Record<string, string> = {
  ENOSPC: "The disk is full, so this couldn't be saved. Free some space and try again.",
  EDQUOT: "Your space on the disk is used up, so this couldn't be saved. Free some and try again.",
  EROFS: "This couldn't be saved: the disk is write-protected.",
  EACCES: "This couldn't be saved: VelmoLink may not write to its data folder.",
  EPERM: "This couldn't be saved: VelmoLink may not write to its data folder.",
}

/** An error of the disk as its user reads it. Its code stays, and the error itself is the cause. */
export const asSaveError = (cause: unknown) => {
  const { code = '' } = cause as { code?: string }
  const sentence = SENTENCES[code] ?? `This couldn't be saved, since the disk failed (${code}).`
  return Object.assign(new Error(sentence, { cause }), { code })
}

/** Whether the disk has failed, and may work again later. */
export const isDiskError = (error: unknown) => typeof Object(error).code === 'string'
