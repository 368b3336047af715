import { expect, onTestFinished, test, vi } from 'vitest'
import { startProjects } from '../../../testing/account/startProjects'
import { createOpenUser } from './user'

const DAY_MS = 24 * 60 * 60_000

test('a goal can name a task that was saved on another computer while the program ran', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { service, project, projects, parts, calls } = await startProjects()
  const user = createOpenUser({
    stores: {} as never,
    service: { ...parts, projects, refreshProjects: async () => void (await projects.sync()) },
    connections: {} as never,
  })('ada@velmo.test')
  const scope = { projectId: project.project_id, platform: 'darwin' }
  const findTasks = async (goal?: string) => (await user.loadProjects(scope, goal)).taskIndexLines

  await projects.sync()
  const text = { task_name: 'order', task_instructions: 'Order the seeds.' }
  service.items.save('task', project, text)
  service.items.finishReviews()
  vi.setSystemTime(Date.now() + DAY_MS)
  expect(await findTasks()).toBe('')
  expect(await findTasks('Run my task "order".')).toMatch('/order')
  const asked = calls().length
  await findTasks('Write a letter')
  expect(calls()).toHaveLength(asked)
})
