import { randomBytes } from 'node:crypto'

/** Secrets, each of which stands for its owner until it is withdrawn. */
export const createTokens = <Owner>(prefix = '') => {
  const owners = new Map<string, Owner>()
  const withdraw = (token = '') => owners.delete(token)
  return {
    issue: (owner: Owner, token = prefix + randomBytes(24).toString('hex')) => {
      owners.set(token, owner)
      return token
    },
    find: (token = '') => owners.get(token),
    count: () => owners.size,
    withdraw,
    withdrawAll: (owner: Owner) => {
      for (const [token, its] of owners) if (its === owner) withdraw(token)
    },
  }
}
