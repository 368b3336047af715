import { beginningOf } from '../../../../shared/oneLine'
import type { PausePayload } from '../../../../shared/records/runStage'
import { responseIdOf } from '../../../state/plan/runStage'
import { textArgument } from '../../tools/toolCall'
import type { Drive } from '../drive'

/** What it takes to leave a card. */
export type CardParts = Pick<Drive, 'chat' | 'plan' | 'addLine' | 'emitStatus'>

type Card = {
  payload: PausePayload
  /** The panel shows it until the card is answered. */
  label: string
  lineStatus?: 'running' | 'paused'
  /** Only the chat's models read it. */
  record?: string
  status?: string
}

/**
 * A letter that the user is to read has room in it. A model that repeats itself writes on until it is cut off, and the page
 * shows it at once.
 */
const MAX_ASKED_CHARS = 10_000

/** What the model wants of the user, in its own words. */
export const askedText = (argument: unknown) => beginningOf(textArgument(argument), MAX_ASKED_CHARS)

/** Leaves a card for the user. Once it is answered, the run goes on in another segment. */
export const pauseOnCard = async <Payload extends PausePayload>(
  { chat, plan, addLine, emitStatus }: CardParts,
  { payload, label, lineStatus = 'running', record, status }: Card & { payload: Payload },
) => {
  plan.cua = { status: 'awaiting_approval', responseId: responseIdOf(plan), ...payload }
  addLine({ kind: 'control', label, status: lineStatus })
  if (record) await chat.note(record)
  if (status) emitStatus(status, 0)
  return { ok: true as const, kind: 'needsApproval' as const, actions: [], ...payload }
}
