/**
 * Refuses an Undo or Redo that could only bring back what a field held for something else, such as another chat, and
 * maybe of another user: the browser keeps one history for all that was ever typed there.
 */
export const createOwnHistory = (field: HTMLElement & { value: string }) => {
  /** What Undo may still lead to, and last what the field holds now. */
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
    /** To be called when the field is for something else. */
    begin,
    /** To be called when the program has changed the text, such as to the draft of the chat that has opened. */
    followProgram: () => {
      if (isUnwritten) begin()
      else hashes.push(hashOf(field.value))
    },
  }
}

/** Has the fields of each dialog begin anew with it. What was typed there before may be another user's. */
export const separateDialogs = () => {
  for (const dialog of document.querySelectorAll('dialog')) {
    const fields = dialog.querySelectorAll<HTMLInputElement>('input, textarea')
    const histories = [...fields].map(createOwnHistory)
    dialog.addEventListener('beforetoggle', () => {
      for (const history of histories) history.begin()
    })
  }
}

/** Whole texts, kept after each letter, would fill the memory. */
const hashOf = (text: string) => {
  let hash = 0
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) | 0
  return hash
}
