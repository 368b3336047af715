import { z } from 'zod'
import { unreachable } from '../state/netError'

/** Why a model request failed. An error without a kind is a fault of this program. */
export type ModelError = Error & ({ kind: 'config' | 'transport' | 'stopped' } | ApiFailure)
type ApiFailure = {
  kind: 'api'
  status: number
  /** The provider's own word for what went wrong. */
  code: string | null
}
type Refusal = { providerLabel: string; status: number; text: string; code: string | null }

export const isModelError = (error: unknown): error is ModelError =>
  error instanceof Error && 'kind' in error

/** Nothing can be sent with these settings. */
export const configError = (message: string): ModelError =>
  Object.assign(new Error(message), { kind: 'config' as const })

/** No answer, or only a page from something in between that is not the provider. */
export const transportError = (providerLabel: string): ModelError =>
  Object.assign(new Error(unreachable(providerLabel)), { kind: 'transport' as const })

export const stoppedError = (): ModelError =>
  Object.assign(new Error('Stopped'), { kind: 'stopped' as const })

export const apiError = ({ providerLabel, status, text, code }: Refusal): ModelError =>
  Object.assign(new Error(`${providerLabel} error (${status}): ${text}`), {
    kind: 'api' as const,
    status,
    code,
  })

/** What the body of a refusal says, whichever provider wrote it. */
export const readRefusal = (json: unknown) => {
  const { error, message } = RefusalSchema.parse(json)
  const code = error.code ?? error.type
  return {
    text: error.message ?? message,
    code: code === undefined ? null : String(code).slice(0, MAX_CODE_CHARS),
  }
}
const MAX_CODE_CHARS = 80

const Text = z.string().min(1).optional().catch(undefined)
const Token = z
  .union([z.string().min(1), z.number()])
  .optional()
  .catch(undefined)
const RefusalSchema = z
  .object({
    error: z.object({ message: Text, code: Token, type: Token }).catch({}),
    message: Text,
  })
  .catch({ error: {} })
