// For tools and tests that work on the driver over the Responses interface, or on the words that both drivers share:
// they find it all here, wherever it is kept.
export {
  buildGoalText,
  CUA_INSTRUCTIONS,
  OPERATOR_AUTH_LINE,
  osEnvironment,
  osInstructionLine,
  PAUSED_CALL_OUTPUT,
  recitationLine,
  renderStepLine,
} from './drivers/instructions'
export { toolDef } from './drivers/responsesDriver/computerTool'
export { resolveBaseUrl, resolveModel } from './drivers/responsesDriver/endpoint'
export { canonicalMetaAction } from './drivers/responsesDriver/meta'
export { createOpenAiCuaDriver } from './drivers/responsesDriver/responsesDriver'
export {
  DEFAULT_DISPLAY,
  MAX_DISPLAY_WIDTH,
  rescaleAction,
  rescaleResponse,
  targetDisplay,
} from './drivers/responsesDriver/view'
