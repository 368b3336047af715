import { findElements } from '../../elements'

/** "Remove" in the dialog, which asks once more itself: nothing behind it could. */
export const createRemoval = ({ remove }: { remove: () => void }) => {
  const { scheduleDeleteBtn, scheduleDeleteConfirm, ...found } = findElements({
    scheduleDeleteBtn: HTMLButtonElement,
    scheduleDeleteConfirm: HTMLElement,
    scheduleDeleteYesBtn: HTMLButtonElement,
    scheduleDeleteNoBtn: HTMLButtonElement,
    scheduleFooterNote: HTMLElement,
  })
  const show = ({ isNew = false, isAsking = false }) => {
    scheduleDeleteBtn.hidden = isNew || isAsking
    scheduleDeleteConfirm.hidden = !isAsking
    // There is no room for both.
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
  found.scheduleDeleteYesBtn.addEventListener('click', remove)
  return { show, keep }
}
