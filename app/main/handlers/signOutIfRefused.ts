import type { Account } from '../program/account'

/** Signs an account out when the service refuses its key, before the page hears of that. */
export const createSignOutIfRefused =
  ({ handleApiAuthFailure }: Pick<Account, 'handleApiAuthFailure'>) =>
  async <Answer extends { ok: boolean; status?: number | null }>(asked: Promise<Answer>) => {
    const answer = await asked
    if (answer.status === 401) await handleApiAuthFailure()
    return answer
  }
