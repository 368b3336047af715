import { basename } from 'node:path'
import type { ResourceExtension, XClient } from 'x11'
import { programFile } from '../programFile'
import { ask, askAtoms } from '../x11/xServer'

/**
 * Tells who may read a secret that is meant for this window: only its own program, and only while the window is in
 * front. Where nobody knows the program, any may.
 */
export const createSecretReader = async (X: XClient, root: number, window: number) => {
  const atoms = await askAtoms(X, ['_NET_ACTIVE_WINDOW'])
  const isInFront = async () => {
    const { data } = await ask<{ data: Buffer }>((answered) =>
      X.GetProperty(0, root, atoms._NET_ACTIVE_WINDOW, 0, 0, 1, answered),
    )
    return data.length === 4 && data.readUInt32LE() === window
  }

  const resources = await ask<ResourceExtension>((answered) => X.require('res', answered)).catch(
    () => null,
  )
  const programOf = async (client: number) => {
    if (!resources) return undefined
    const mask = resources.ClientIdMask.LocalClientPID
    const [owner] = await ask<{ value: number[] }[]>((answered) =>
      resources.QueryClientIds([{ client, mask }], answered),
    )
    return programFile(owner?.value[0] ?? 0)
  }
  const program = await programOf(window)
  // Under Wine, a program of Windows asks through one of Wine's own.
  const isKnown = program !== undefined && !basename(program).startsWith('wine')
  const isOfProgram = async (other: number) => !isKnown || (await programOf(other)) === program

  return async (asking: number) => (await isOfProgram(asking)) && isInFront()
}
