import { anthropicView } from '../computerUse/drivers/anthropicDriver/pictures'
import { normalizeReply, readReply } from '../computerUse/drivers/anthropicDriver/reply'

// The driver over the Messages interface, with the rules by which it reads and answers a model.
export { NOT_EXECUTED_AFTER_FAILURE } from '../computerUse/drivers/anthropicDriver/answers'
export { createAnthropicCuDriver } from '../computerUse/drivers/anthropicDriver/anthropicDriver'
export { mapAnthropicAction, splitKeyCombo } from '../computerUse/drivers/anthropicDriver/members'
export {
  ANTHROPIC_ZOOM_LINE,
  COMPUTER_TOOL_TYPE,
  resolveBaseUrl,
  resolveModel,
} from '../computerUse/drivers/anthropicDriver/request'

/** The size of the picture that the model gets of a capture. */
export const targetDisplay = (width?: number, height?: number) =>
  anthropicView({ width, height }).display

/** What a reply says and asks for. Its places are on a picture of another scale than the capture. */
export const normalizeAnthropic = (raw: unknown, scaleX: number, scaleY: number) =>
  normalizeReply(readReply(raw), { x: scaleX, y: scaleY })
