import { randomBytes } from 'node:crypto'
import type { Account } from './accounts'

/** Secrets that stand for an account until they are withdrawn. */
export const createTokens = (prefix = '') => {
  const owners = new Map<string, Account>()
  const withdraw = (token = '') => owners.delete(token)
  return {
    issue: (account: Account) => {
      const token = prefix + randomBytes(24).toString('hex')
      owners.set(token, account)
      return token
    },
    find: (token = '') => owners.get(token),
    withdraw,
    withdrawAll: (account: Account) => {
      for (const [token, owner] of owners) if (owner === account) withdraw(token)
    },
  }
}
