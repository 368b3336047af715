import type { SoloTool } from '../../tools/controlToolTexts'
import type { Drive } from '../drive'
import type { CallNews } from '../model/talk'

/** The countdown until the model's first reply after a card. */
export const RESUME_ETA_SECONDS = 6

export type AnswerParts = Pick<Drive, 'talk' | 'plan' | 'addLine' | 'emitStatus'>
type Answer = {
  /** The tool at whose call the run has paused. */
  tool: SoloTool
  label: string
  isDeed?: boolean
  status: string
} & Pick<CallNews, 'output' | 'retold'>

/** What the user did at a card is work of the run. The model will hear of it as the answer to its call. */
export const answerCall = (
  { talk, plan, addLine, emitStatus }: AnswerParts,
  { tool, label, isDeed, status, output, retold = output }: Answer,
) => {
  addLine({ kind: 'control', label, status: 'done', isDeed })
  // What the user has only allowed is still to be done.
  if (isDeed) plan.hasActed = true
  const call = talk.reply()?.functionCalls.find(({ name }) => name === tool)
  talk.tellLater([{ callId: call?.callId ?? '', output, retold }])
  emitStatus(status, RESUME_ETA_SECONDS)
}
