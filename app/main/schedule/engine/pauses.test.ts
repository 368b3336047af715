import { expect, test, vi } from 'vitest'
import { startScheduledComputer } from '../../../testing/account/startScheduledComputer'
import { classifyRunResult, type ScheduledRunResult } from './runResults'

const HOUR = 60 * 60_000
const DAY = 24 * HOUR
const daily = { repeat: 'daily', time: '10:30' } as const

const stopped = Object.assign(new Error('Stopped'), { kind: 'stopped' })
const broke = Object.assign(new Error('No credits'), { kind: 'api', status: 402 })

test.each<[string, ScheduledRunResult | undefined]>([
  ['success', { ok: true, kind: 'done', outcome: 'done' }],
  ['attention', { ok: true, kind: 'done', outcome: 'done', handback: true }],
  ['attention', { ok: true, kind: 'needsApproval' }],
  ['attention', { ok: true, kind: 'needsPlanApproval' }],
  ['attention', { ok: true, kind: 'planningStopped' }],
  ['neutral', { ok: true, kind: 'message', outcome: 'user_stopped' }],
  ['neutral', { ok: false, thrown: stopped }],
  ['failure', { ok: true, kind: 'message', outcome: 'stalled' }],
  ['failure', { ok: true, kind: 'message' }],
  ['failure', { ok: false, error: 'No plan' }],
  ['failure', { ok: false, thrown: broke }],
  ['failure', undefined],
])('it is a %s when a run ends with %j', (expected, result) => {
  expect(classifyRunResult(result)).toBe(expected)
})

test('three failures in a row pause a schedule, until its user switches it on again', async () => {
  const computer = await startScheduledComputer({ at: '2026-12-01T10:00' })
  const { schedule, advance, page, runs, told, shownRow, scheduler } = computer
  const id = await schedule('report', daily)
  const failed = { ok: false, error: 'No plan' }
  const results = [failed, failed, { ok: true, kind: 'done' }, failed, failed, failed]
  for (const result of results) {
    page.result = result
    await advance(DAY)
  }
  const paused = { status: 'paused', pausedReason: 'failures', consecutiveFailures: 3 }
  expect(shownRow(id)).toMatchObject({
    ...paused,
    lastResult: { at: '2026-12-06T10:31:00.500Z', class: 'failure', detail: 'No plan' },
  })
  expect(told).toEqual(['needs-attention'])
  await advance(2 * DAY)
  expect(runs.length).toBe(6)

  // It does not run for the times that have passed.
  await scheduler.setActive(id, true)
  await advance(HOUR / 4)
  expect(runs.length).toBe(6)
  expect(shownRow(id)).toMatchObject({ status: 'scheduled', consecutiveFailures: 0 })
})

test('a run that waited at a card tells its schedule how it has ended, once', async () => {
  const computer = await startScheduledComputer({ at: '2026-12-01T10:00' })
  const { schedule, advance, page, shownRow, scheduler } = computer
  const id = await schedule('report', daily)
  page.result = { ok: true, kind: 'needsApproval' }
  await advance(HOUR)
  expect(shownRow(id)).toMatchObject({ lastResult: { class: 'attention' } })
  scheduler.noteRunResult(id, { ok: true, kind: 'done' })
  scheduler.noteRunResult(id, { ok: false, error: 'No plan' })
  await scheduler.whenIdle()
  expect(shownRow(id)).toMatchObject({ lastResult: { class: 'success' }, consecutiveFailures: 0 })
})

test('a run that is cut off by a sign-out is told of once its user is back, and so is its end', async () => {
  const computer = await startScheduledComputer({ at: '2026-12-01T10:00' })
  const { schedule, schedules, scheduler, page, advance, advanceTo, shownRow } = computer
  const id = await schedule('report', daily)
  await advanceTo('2026-12-01T10:30:30')
  page.result = { ok: true, kind: 'needsApproval' }
  await schedules.clear()
  await scheduler.refresh()
  await advance(HOUR)
  await computer.sync()
  expect(shownRow(id)).toMatchObject({ lastResult: { class: 'attention' } })
  scheduler.noteRunResult(id, { ok: true, kind: 'done' })
  await scheduler.whenIdle()
  expect(shownRow(id)).toMatchObject({ lastResult: { class: 'success' } })
})

test('a task that has gone pauses its schedule and is reported', async () => {
  const computer = await startScheduledComputer({ at: '2026-12-01T10:00' })
  const { schedule, advance, told, fires, shownRow, scheduler } = computer
  const { service, projects } = computer.account
  const scheduledTaskId = await schedule('report', daily)
  const taskId = shownRow(scheduledTaskId)?.taskId ?? ''
  service.items.remove(service.items.find('task', taskId))
  await projects.sync()
  await advance(HOUR)
  expect(shownRow(scheduledTaskId)).toMatchObject({
    status: 'paused',
    pausedReason: 'task-missing',
    label: "ada's desk/report",
    consecutiveFailures: 0,
    lastResult: { class: 'failure', detail: 'task no longer exists' },
  })
  expect(told).toEqual([{ scheduledTaskId, taskId }, 'needs-attention'])

  // Another task at the same time begins tomorrow.
  const preset = daily
  const other = await computer.addTask('other')
  await scheduler.save({ scheduledTaskId, taskId: other, preset })
  await advance(HOUR)
  expect(fires).toEqual([])
  expect(shownRow(scheduledTaskId)?.nextRunAt).toBe('2026-12-02T10:30:00.000Z')
})

test('once its user has blocked a project, none of its tasks runs by itself any more', async () => {
  const computer = await startScheduledComputer({ at: '2026-12-01T10:00' })
  const { schedule, advance, runs, shownRow } = computer
  const id = await schedule('report', daily)
  await advance(DAY)
  computer.account.project.blockedBy.push('ada@velmo.test')
  await advance(DAY)
  expect(runs).toHaveLength(1)
  expect(shownRow(id)?.pausedReason).toBe('task-missing')
})

test.each([
  { name: 'report', gate: 'task-review', runs: ['report 12-01 10:40'], pausedReason: null },
  { name: 'malware', gate: 'task-review', runs: [], pausedReason: 'task-rejected' },
])('the new task "$name" waits for its review', async ({ name, gate, runs, pausedReason }) => {
  const computer = await startScheduledComputer({ at: '2026-12-01T10:00' })
  const { scheduler, advanceTo, shownRow, told } = computer
  const { service, project } = computer.account
  const text = { task_name: name, task_instructions: 'Do it.' }
  const { id: taskId } = service.items.save('task', project, text)
  const saved = await scheduler.save({ taskId, preset: daily, label: `ada's desk/${name}` })
  if (!saved.ok) throw new Error(saved.error)
  const id = saved.row.scheduled_task_id
  await advanceTo('2026-12-01T10:35')
  expect(shownRow(id)).toMatchObject({ status: 'retrying', deferredGate: gate })
  expect(await scheduler.runNow(id)).toMatchObject({ error: expect.stringContaining('reviewed') })

  await advanceTo('2026-12-01T10:39:55')
  service.items.finishReviews()
  await advanceTo('2026-12-01T11:00')
  expect(computer.runs).toEqual(runs)
  expect(shownRow(id)?.pausedReason).toBe(pausedReason)
  // It still exists, so there is nothing to report.
  expect(told).toEqual(pausedReason ? ['needs-attention'] : [])
})

const SYNC = 'GET /api/projects/full'
const withoutTask = { json: { projects: [] } }
test.each([
  { answers: { [SYNC]: { status: 500 } } },
  { answers: { [SYNC]: 'cutOff' as const } },
  { answers: { [SYNC]: withoutTask, 'GET /api/tasks/*': { status: 503 } } },
])('a service that is out of order pauses nothing: $answers', async ({ answers }) => {
  const computer = await startScheduledComputer({ at: '2026-12-01T10:00' })
  const { schedule, advanceTo, runs, shownRow } = computer
  const { service, projects } = computer.account
  const id = await schedule('report', daily)
  await projects.clear()
  const ends = Object.entries(answers).map(([call, answer]) => service.disturb(call, answer, 99))
  await advanceTo('2026-12-01T10:35')
  expect(shownRow(id)).toMatchObject({ status: 'retrying', deferredGate: 'server-unreachable' })
  for (const end of ends) end()
  await advanceTo('2026-12-01T11:00')
  expect(runs).toEqual(['report 12-01 10:35'])
})

test('while the keyring is locked a task waits for that, and not for the service', async () => {
  const computer = await startScheduledComputer({ at: '2026-12-01T10:00' })
  const { schedule, scheduler, advanceTo, runs, shownRow } = computer
  const id = await schedule('report', daily)
  const { settings } = computer.account.parts
  const keyring = vi.spyOn(settings, 'getApiKey').mockResolvedValue('')
  await advanceTo('2026-12-01T10:35')
  expect(shownRow(id)).toMatchObject({ status: 'retrying', deferredGate: 'key-locked' })
  const error = expect.stringContaining('unlock your keyring')
  expect(await scheduler.runNow(id)).toEqual({ ok: false, error })
  keyring.mockRestore()
  await advanceTo('2026-12-01T11:00')
  expect(runs).toEqual(['report 12-01 10:35'])
})
