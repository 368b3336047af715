import { randomBytes } from 'node:crypto'
import { hostOf } from '../../../shared/address'
import type { ListedConnection } from '../connection/connection'
import type { TokenRecord } from '../mcp/signIn/tokens'

const PENDING_SIGN_IN_MS = 30 * 60_000

export const SIGN_IN_EXPIRED = {
  ok: false,
  error: 'The sign-in has expired. Sign in again.',
} as const

type HeldSignIn = { owner: string; host: string; record: TokenRecord; at: number }
export type HeldSignIns = ReturnType<typeof createHeldSignIns>

/**
 * Holds sign-ins to servers that are not saved yet. The page has an id for each. Before a sign-in is used, the card's
 * address or the account may change, and no other host or account is to get its tokens.
 */
export const createHeldSignIns = () => {
  const held = new Map<string, HeldSignIn>()

  const dropOld = () => {
    for (const [id, { at }] of held) {
      if (Date.now() - at > PENDING_SIGN_IN_MS) held.delete(id)
    }
  }
  return {
    hold: (owner: string, url: string, record: TokenRecord) => {
      dropOld()
      const id = randomBytes(12).toString('hex')
      held.set(id, { owner, host: hostOf(url), record, at: Date.now() })
      return id
    },
    find: (id: string, owner: string, { kind, host }: Pick<ListedConnection, 'kind' | 'host'>) => {
      dropOld()
      const signIn = held.get(id)
      const isFor = kind === 'mcp' && signIn?.owner === owner && signIn.host === host
      return isFor ? signIn.record : null
    },
    drop: (id: string) => held.delete(id),
  }
}
