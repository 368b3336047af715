import type { ResourceExtension, XClient } from 'x11'
import { ask } from '../x11/xServer'
import { fileOf } from '../xlib/windowList'

/**
 * Tells windows of the same program as this one from those of others. Some programs ask for what is copied through
 * another process than the one that has their windows. Where nobody knows the program, all are taken for it.
 */
export const createSameProgram = async (X: XClient, window: number) => {
  const resources = await ask<ResourceExtension>((answered) => X.require('res', answered))
  const mask = resources.ClientIdMask.LocalClientPID
  const programOf = async (client: number) => {
    const [owner] = await ask<{ value: number[] }[]>((answered) =>
      resources.QueryClientIds([{ client, mask }], answered),
    )
    return fileOf(owner?.value[0] ?? 0)
  }
  const program = await programOf(window)
  return async (other: number) => !program || (await programOf(other)) === program
}
