import type { Account } from '../accounts'
import { type Answer, refuse, type ServiceRequest } from '../http'

const PASSED_ON = /^(?:x-velmo-.*|x-api-key|authorization|anthropic-.*)$/
const COST = 'x-velmo-cost-usd-micros'

/** Passes a request on to the models, and charges the account for their answer. */
export const askModel = async (
  modelsAddress: string,
  account: Account,
  request: ServiceRequest,
): Promise<Answer> => {
  if (!account.isConfirmed) refuse(403, 'email_unconfirmed')
  if (account.balanceUsd <= 0) refuse(402, 'insufficient_credits')
  const answer: Answer = await passOn(modelsAddress, request).catch(() => ({ status: 502 }))
  account.balanceUsd -= Number(answer.headers?.[COST] ?? 0) / 1_000_000
  return answer
}

const passOn = async (modelsAddress: string, { method, path, headers, body }: ServiceRequest) => {
  const passedOn = Object.entries(headers).filter(([name]) => PASSED_ON.test(name))
  const reply = await fetch(modelsAddress + path, {
    method,
    headers: Object.fromEntries(passedOn) as Record<string, string>,
    body: JSON.stringify(body),
  })
  const isPage = reply.headers.get('content-type') === 'text/html'
  return {
    status: reply.status,
    headers: Object.fromEntries([...reply.headers].filter(([name]) => name.startsWith('x-velmo-'))),
    ...(isPage ? { page: await reply.text() } : { json: await reply.json() }),
  }
}
