import { expect, expectTypeOf, test } from 'vitest'
import { type DesktopAgent, IPC, type RequestChannel } from './ipc'

const lowerFirst = (name: string) => name.charAt(0).toLowerCase() + name.slice(1)

test('each of the 95 channels is named by its group and its constant', () => {
  const channels = Object.entries(IPC).flatMap(([group, names]) =>
    Object.entries(names).map(([name, channel]) => ({ group, name, channel })),
  )
  expect(channels).toHaveLength(95)
  expect(Object.keys(IPC.Events)).toHaveLength(15)
  for (const { group, name, channel } of channels) {
    expect(channel).toBe(`${lowerFirst(group)}:${lowerFirst(name)}`)
  }
})

test('the type check refuses what does not fit a channel', () => {
  type Use = (
    agent: DesktopAgent,
    save: RequestChannel<{ name: string }, void>,
    list: RequestChannel<void, string[]>,
  ) => unknown
  const uses: Use[] = [
    ({ invoke }, save) => invoke(save, { name: 'a' }),
    ({ invoke }, _, list) => invoke(list),
    // @ts-expect-error A field is missing.
    ({ invoke }, save) => invoke(save, {}),
    // @ts-expect-error The argument is missing.
    ({ invoke }, save) => invoke(save),
    // @ts-expect-error There is no argument.
    ({ invoke }, _, list) => invoke(list, {}),
    // @ts-expect-error The types of this channel are not written yet.
    ({ invoke }) => invoke(IPC.Schedule.Save),
    // @ts-expect-error Nobody can listen to a request.
    ({ on }) => on(IPC.Log.RendererError, () => {}),
  ]
  expectTypeOf(uses).toBeArray()
})
