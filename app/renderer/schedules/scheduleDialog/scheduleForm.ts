import type { DesktopAgent } from '../../../shared/ipc'
import type { ScheduleRow } from '../../../shared/records/schedule'
import { findElements } from '../../elements'
import type { Choices } from './choices'
import { createPreview } from './preview'
import type { Edit } from './saving'
import { createTaskForm } from './taskForm'
import { timingOf } from './timing'
import { createTimingForm } from './timingForm'

/** All that a schedule is made of. One that the fields cannot describe keeps its times. */
export const createScheduleForm = ({ invoke }: { invoke: DesktopAgent['invoke'] }) => {
  const fields = findElements({
    scheduleDialogTitle: HTMLElement,
    scheduleActiveToggle: HTMLInputElement,
    scheduleFields: HTMLFieldSetElement,
    scheduleReadOnlyNote: HTMLElement,
    scheduleSaveBtn: HTMLButtonElement,
  })
  const taskForm = createTaskForm()
  const preview = createPreview({ invoke })
  const showPreview = () => preview.show(timingForm.read())
  const timingForm = createTimingForm({ onChange: showPreview })

  const show = (row: ScheduleRow | null, choices: Choices) => {
    const isReadOnly = row !== null && !row.preset
    fields.scheduleDialogTitle.textContent = row ? 'Edit scheduled task' : 'Schedule a task'
    fields.scheduleActiveToggle.checked = row?.active ?? true
    fields.scheduleFields.disabled = isReadOnly
    fields.scheduleReadOnlyNote.hidden = !isReadOnly
    fields.scheduleSaveBtn.textContent = row ? 'Save' : 'Schedule'
    fields.scheduleSaveBtn.disabled = isReadOnly
    taskForm.show(choices, row)
    timingForm.show(timingOf(row?.preset ?? null, new Date()))
    preview.clear(isReadOnly ? row.summary : '')
    if (!isReadOnly) showPreview()
  }
  const read = (): Edit => ({
    task: taskForm.read(),
    preset: timingForm.read(),
    lacksEnd: timingForm.lacksEnd(),
    active: fields.scheduleActiveToggle.checked,
  })
  return { show, read }
}
