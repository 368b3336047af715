import { expect, test, vi } from 'vitest'
import { signInError } from '../mcp/signIn/signInError'
import { createBrowserSignIn } from './browserSignIn'

test.each([
  { error: signInError('refused'), shown: 1 },
  // The user has gone on to something else long ago.
  { error: signInError('not finished in time', { abandoned: true }), shown: 0 },
])(
  'after "$error.message" the window comes to the front $shown times',
  async ({ error, shown }) => {
    const showMainWindow = vi.fn()
    const { signIn } = createBrowserSignIn({
      connectors: {
        listAll: async () => [],
        signIn: () => Promise.reject(error),
        saveSignIn: vi.fn(),
        signOut: vi.fn(),
      },
      heldSignIns: { hold: () => '' },
      showMainWindow,
    })
    const server = { url: 'https://a.example', name: 'A', ref: null }
    const answer = await signIn({ owner: '', cache: null }, server)
    expect(answer).toEqual({ ok: false, cancelled: false, error: error.message })
    expect(showMainWindow).toHaveBeenCalledTimes(shown)
  },
)
