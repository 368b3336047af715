import { findElements } from '../../elements'

/** "Remove" in the dialog, which asks once more itself: nothing behind it could. */
export const createRemoval = ({ remove }: { remove: () => void }) => {
  const { scheduleDeleteBtn, scheduleDeleteYesBtn, ...found } = findElements({
    scheduleDeleteBtn: HTMLButtonElement,
    scheduleDeleteYesBtn: HTMLButtonElement,
    scheduleDeleteConfirm: HTMLElement,
    scheduleDeleteNoBtn: HTMLButtonElement,
    scheduleFooterNote: HTMLElement,
  })
  const show = ({ isNew = false, isAsking = false }) => {
    scheduleDeleteBtn.hidden = isNew || isAsking
    found.scheduleDeleteConfirm.hidden = !isAsking
    scheduleDeleteYesBtn.disabled = false
    // The dialog's foot has no room for both.
    found.scheduleFooterNote.hidden = isAsking
  }
  const keep = () => {
    show({})
    scheduleDeleteBtn.focus()
  }
  scheduleDeleteBtn.addEventListener('click', () => {
    show({ isAsking: true })
    found.scheduleDeleteNoBtn.focus()
  })
  found.scheduleDeleteNoBtn.addEventListener('click', keep)
  scheduleDeleteYesBtn.addEventListener('click', () => {
    scheduleDeleteYesBtn.disabled = true
    remove()
  })
  return { show, keep }
}
