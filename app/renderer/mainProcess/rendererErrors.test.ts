import { afterEach, expect, test, vi } from 'vitest'
import { IPC } from '../../shared/ipc'
import { installRendererErrorReporting } from './rendererErrors'

afterEach(() => vi.unstubAllGlobals())

test('an error that cannot be reported makes no further error', async () => {
  const listeners = new Map<string, (event: object) => unknown>()
  vi.stubGlobal('addEventListener', listeners.set.bind(listeners))
  // The bridge refuses what it cannot copy before it answers anything.
  const invoke = vi.fn(() => {
    throw new Error('An object could not be cloned.')
  })
  installRendererErrorReporting({ invoke })
  await listeners.get('unhandledrejection')?.({ reason: { name: Symbol('odd'), message: 'Odd' } })
  const report = expect.objectContaining({ kind: 'unhandledrejection', message: 'Odd' })
  expect(invoke).toHaveBeenCalledExactlyOnceWith(IPC.Log.RendererError, report)
})
