import type { Account } from '../program/account'

export type RefusalHandler = Pick<Account, 'handleApiAuthFailure'>

/** An account whose key the service refuses is signed out before the page hears of it. */
export const createSignOutIfRefused =
  ({ handleApiAuthFailure }: RefusalHandler) =>
  async <Answer extends { ok: boolean; status?: number | null }>(asked: Promise<Answer>) => {
    const answer = await asked
    if (answer.status === 401) await handleApiAuthFailure()
    return answer
  }
