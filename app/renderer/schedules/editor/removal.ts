import { findElements } from '../../elements'

/** "Remove" in the editor, which asks once more. Nothing behind the dialog could. */
export const createRemoval = ({ remove }: { remove: () => void }) => {
  const { scheduleDeleteBtn, scheduleDeleteConfirm, scheduleFooterNote, ...answers } = findElements(
    {
      scheduleDeleteBtn: HTMLButtonElement,
      scheduleDeleteConfirm: HTMLElement,
      scheduleDeleteYesBtn: HTMLButtonElement,
      scheduleDeleteNoBtn: HTMLButtonElement,
      scheduleFooterNote: HTMLElement,
    },
  )
  const show = ({ isNew = false, isAsking = false }) => {
    scheduleDeleteBtn.hidden = isNew || isAsking
    scheduleDeleteConfirm.hidden = !isAsking
    // There is no room for both.
    scheduleFooterNote.hidden = isAsking
  }
  const keep = () => {
    show({})
    scheduleDeleteBtn.focus()
  }
  scheduleDeleteBtn.addEventListener('click', () => {
    show({ isAsking: true })
    answers.scheduleDeleteNoBtn.focus()
  })
  answers.scheduleDeleteNoBtn.addEventListener('click', keep)
  answers.scheduleDeleteYesBtn.addEventListener('click', remove)
  return { show, keep }
}
