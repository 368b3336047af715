import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { openSegment } from '../../../testing/runs/openSegment'
import { createPlanWriter, REST_MS } from './planWriter'

test('of several changes only the newest state is written', async () => {
  const written: number[] = []
  let state = 0
  const writer = createPlanWriter(async () => {
    const now = state
    await null
    written.push(now)
  })
  for (state = 1; state < 4; state++) writer.save()
  await writer.whenWritten()
  state = 9
  writer.save()
  await writer.whenWritten()
  await writer.whenWritten()
  expect(written).toEqual([4, 9])
})

test('it rests between two writes, unless something is urgent', async () => {
  const write = vi.fn(async () => {})
  const writer = createPlanWriter(write)
  for (let change = 0; change < 5; change++) {
    writer.save()
    await sleep(REST_MS / 20)
  }
  expect(write).toHaveBeenCalledOnce()
  writer.save({ isUrgent: true })
  await vi.waitFor(() => expect(write).toHaveBeenCalledTimes(2), REST_MS / 2)
})

test('whoever saves after a failed write learns of it', async () => {
  const writer = createPlanWriter(async () => {
    throw new Error('The disk is full.')
  })
  writer.save()
  await expect(writer.whenWritten()).rejects.toThrow('The disk is full.')
  expect(writer.save).toThrow('The disk is full.')
})

test('nobody waits for another write of a plan that has not changed', async () => {
  const { segment } = await openSegment()
  const savePlan = vi.spyOn(segment.chat, 'savePlan')
  await segment.saveNow()
  await segment.saveNow()
  expect(savePlan).toHaveBeenCalledOnce()
  segment.plan.actionsExecuted = 1
  await segment.saveNow()
  expect(savePlan).toHaveBeenCalledTimes(2)
})
