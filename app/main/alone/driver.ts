// The driver over the Responses interface, with its rules, and the words that both drivers share.
export {
  buildGoalText,
  CUA_INSTRUCTIONS,
  OPERATOR_AUTH_LINE,
  osEnvironment,
  osInstructionLine,
  PAUSED_CALL_OUTPUT,
  recitationLine,
  renderStepLine,
} from '../computerUse/drivers/instructions'
export { toolDef } from '../computerUse/drivers/responsesDriver/computerTool'
export { resolveBaseUrl, resolveModel } from '../computerUse/drivers/responsesDriver/endpoint'
export { canonicalMetaAction } from '../computerUse/drivers/responsesDriver/meta'
export { createOpenAiCuaDriver } from '../computerUse/drivers/responsesDriver/responsesDriver'
export {
  DEFAULT_DISPLAY,
  MAX_DISPLAY_WIDTH,
  rescaleAction,
  rescaleResponse,
  targetDisplay,
} from '../computerUse/drivers/responsesDriver/view'
