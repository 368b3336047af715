// The driver over the Messages interface, with the rules by which it reads and answers a model.
export { NOT_EXECUTED_AFTER_FAILURE } from '../computerUse/drivers/anthropicDriver/answers'
export { createAnthropicCuDriver } from '../computerUse/drivers/anthropicDriver/anthropicDriver'
export { mapAnthropicAction, splitKeyCombo } from '../computerUse/drivers/anthropicDriver/members'
export { targetDisplay } from '../computerUse/drivers/anthropicDriver/pictures'
export { normalizeAnthropic } from '../computerUse/drivers/anthropicDriver/reply'
export {
  ANTHROPIC_ZOOM_LINE,
  COMPUTER_TOOL_TYPE,
  resolveBaseUrl,
  resolveModel,
} from '../computerUse/drivers/anthropicDriver/request'
