import { z } from 'zod'
import type { ServiceFailure } from '../../shared/records/serviceFailure'
import type { Debug } from '../state/debugLog'
import { type CallApi, NOT_REACHED } from './serviceCall'

type Dependencies = { callApi: CallApi; debug: Debug }
export type AskService = ReturnType<typeof createAskService>

/** Calls the service, and checks that its answer holds what was asked for. An answer that broke off counts as none. */
export const createAskService =
  ({ callApi, debug }: Dependencies) =>
  async <Content extends object>(
    content: z.ZodType<Content>,
    ...call: Parameters<CallApi>
  ): Promise<({ ok: true } & Content) | ServiceFailure> => {
    const answer = await callApi(...call)
    if (!answer.ok) return answer
    const { data, error } = content.safeParse(answer.json)
    if (data) return { ok: true, ...data }
    const [method] = call
    debug('velmoService.answerUnreadable', { method, at: error?.issues[0]?.path.join('.') })
    return NOT_REACHED
  }

// What the service leaves out counts as nothing. The defaults are for speed: `catch` alone takes ten times as long.
export const text = z.string().default('').catch('')
export const textOrNull = z.string().nullable().default(null).catch(null)
export const count = z.number().default(0).catch(0)
export const flag = z.boolean().default(false).catch(false)
