import type { Account } from '../program/account'

/** Signs an account out whose key the service refuses, before the page hears of it. */
export const createSignOutIfRefused =
  ({ handleApiAuthFailure }: Pick<Account, 'handleApiAuthFailure'>) =>
  async <Answer extends { ok: boolean; status?: number | null }>(asked: Promise<Answer>) => {
    const answer = await asked
    if (answer.status === 401) await handleApiAuthFailure()
    return answer
  }
