/**
 * Refuses an Undo or Redo that could only bring back what was written in a field for another chat, maybe by another
 * user: the browser keeps one history for all that was ever typed there.
 */
export const createOwnHistory = (field: HTMLTextAreaElement) => {
  /** What Undo may still lead to in this chat, and last what the field holds now. */
  let hashes: number[] = []
  let isUnwritten = true

  const begin = () => {
    hashes = [hashOf(field.value)]
    isUnwritten = true
  }
  field.addEventListener('beforeinput', (event) => {
    const { inputType } = event
    const isOthers =
      (inputType === 'historyUndo' && hashes.length === 1) ||
      (inputType === 'historyRedo' && isUnwritten)
    if (isOthers) event.preventDefault()
  })
  field.addEventListener('input', (event) => {
    const hash = hashOf(field.value)
    isUnwritten = false
    if ((event as InputEvent).inputType !== 'historyUndo') {
      hashes.push(hash)
      return
    }
    // The browser undoes several changes at once, such as letters typed in a row. Of texts that are the same, the newest
    // is taken: too many Undos are better than one too few.
    const at = hashes.lastIndexOf(hash, -2)
    if (at !== -1) hashes.length = at + 1
  })
  return {
    /** To be called when the field is for another chat. */
    begin,
    /** To be called when the program has changed the text, such as to the draft of the chat that has opened. */
    followProgram: () => {
      if (isUnwritten) begin()
      else hashes.push(hashOf(field.value))
    },
  }
}

/** Whole texts, kept after each letter, would fill the memory. */
const hashOf = (text: string) => {
  let hash = 0
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) | 0
  return hash
}
