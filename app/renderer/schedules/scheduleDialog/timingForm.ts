import type { SchedulePreset } from '../../../shared/records/schedulePreset'
import { findElements } from '../../elements'
import { collectSchedulePreset, type Timing } from './timing'
import { fillTimingChoices } from './timingChoices'

/** The fields that say when a task is to run. They show what the chosen repeat needs. */
export const createTimingForm = ({ onChange }: { onChange: () => void }) => {
  fillTimingChoices()
  const { scheduleTiming, scheduleWeekdayBoxes, scheduleEndsDateRow, ...fields } = findElements({
    scheduleTiming: HTMLElement,
    scheduleRepeatSelect: HTMLSelectElement,
    scheduleTimeInput: HTMLInputElement,
    scheduleEverySelect: HTMLSelectElement,
    scheduleFromSelect: HTMLSelectElement,
    scheduleToSelect: HTMLSelectElement,
    scheduleDateInput: HTMLInputElement,
    scheduleWeekdayBoxes: HTMLElement,
    scheduleDomSelect: HTMLSelectElement,
    scheduleEndsSelect: HTMLSelectElement,
    scheduleEndsDateInput: HTMLInputElement,
    scheduleEndsDateRow: HTMLElement,
  })
  const rows = scheduleTiming.querySelectorAll<HTMLElement>('[data-repeat]')
  const weekdays = scheduleWeekdayBoxes.querySelectorAll('input')
  // Everything else about a schedule is written by this clock, too.
  const { locale } = Intl.DateTimeFormat().resolvedOptions()
  const { scheduleTimeInput, scheduleDateInput, scheduleEndsDateInput } = fields
  for (const field of [scheduleTimeInput, scheduleDateInput, scheduleEndsDateInput]) {
    field.lang = locale
  }

  const showRows = () => {
    const repeat = fields.scheduleRepeatSelect.value
    for (const row of rows) row.hidden = !row.dataset.repeat?.split(' ').includes(repeat)
    const isEndless = fields.scheduleEndsSelect.value === 'never'
    if (isEndless) scheduleEndsDateRow.hidden = true
  }
  const show = (timing: Timing) => {
    fields.scheduleRepeatSelect.value = timing.repeat
    fields.scheduleTimeInput.value = timing.time
    fields.scheduleEverySelect.value = String(timing.everyMinutes)
    fields.scheduleFromSelect.value = String(timing.fromHour)
    fields.scheduleToSelect.value = String(timing.toHour)
    fields.scheduleDateInput.value = timing.date
    for (const box of weekdays) box.checked = timing.weekdays.includes(Number(box.value))
    fields.scheduleDomSelect.value = String(timing.dayOfMonth)
    fields.scheduleEndsSelect.value = timing.endsAt ? 'on' : 'never'
    fields.scheduleEndsDateInput.value = timing.endsAt ?? ''
    showRows()
  }
  const read = (): SchedulePreset => {
    const day = fields.scheduleDomSelect.value
    const hasEnd = fields.scheduleEndsSelect.value === 'on'
    return collectSchedulePreset({
      repeat: fields.scheduleRepeatSelect.value as Timing['repeat'],
      time: fields.scheduleTimeInput.value,
      everyMinutes: Number(fields.scheduleEverySelect.value),
      fromHour: Number(fields.scheduleFromSelect.value),
      toHour: Number(fields.scheduleToSelect.value),
      date: fields.scheduleDateInput.value,
      weekdays: [...weekdays].filter(({ checked }) => checked).map(({ value }) => Number(value)),
      dayOfMonth: day === 'last' ? day : Number(day),
      endsAt: hasEnd ? fields.scheduleEndsDateInput.value : null,
    })
  }

  /** A date that is typed only in part counts as none. */
  const lacksEnd = () => !scheduleEndsDateRow.hidden && !scheduleEndsDateInput.value

  scheduleTiming.addEventListener('change', () => {
    showRows()
    onChange()
  })
  return { show, read, lacksEnd }
}
