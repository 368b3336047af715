import type { CuaDriverOptions, PlannedStep } from '../computerUse/drivers/computerUseDriver'
import { openingText, positionLine } from '../computerUse/drivers/instructions'
import { createOpenAiCuaDriver as createDriver } from '../computerUse/drivers/responsesDriver/responsesDriver'
import { DEFAULT_DISPLAY, standardView } from '../computerUse/drivers/responsesDriver/view'
import { resizeDataUrl } from './imageOps'

// The driver over the Responses interface, with its rules, and the words that both drivers share.
export {
  CUA_INSTRUCTIONS,
  OPERATOR_AUTH_LINE,
  osEnvironment,
  osInstructionLine,
  PAUSED_CALL_OUTPUT,
  renderStepLine,
} from '../computerUse/drivers/instructions'
export { toolDef } from '../computerUse/drivers/responsesDriver/computerTool'
export { resolveBaseUrl, resolveModel } from '../computerUse/drivers/responsesDriver/endpoint'
export { canonicalMetaAction } from '../computerUse/drivers/responsesDriver/meta'
export {
  DEFAULT_DISPLAY,
  rescaleAction,
  rescaleResponse,
} from '../computerUse/drivers/responsesDriver/view'

export const createOpenAiCuaDriver = ({
  resize = resizeDataUrl,
  ...options
}: Omit<CuaDriverOptions, 'resize'> & Partial<Pick<CuaDriverOptions, 'resize'>>) =>
  createDriver({ ...options, resize })

/** What a conversation opens with. Only the goal has to be there. */
export const buildGoalText = (
  goal: string,
  steps?: (string | PlannedStep)[] | null,
  history?: string,
  plannerGoal?: string,
  resumeNote?: string,
  lessonsText?: string,
  skillsText?: string,
  projectNote?: string,
  amendmentsText?: string,
  connectorsText?: string,
) =>
  openingText({
    goal,
    steps: stepsIn(steps),
    history,
    plannerGoal,
    resumeNote,
    lessonsText,
    skillsText,
    projectNote,
    amendmentsText,
    connectorsText,
  })

/** Where in its plan a run is. Empty for a plan without steps. */
export const recitationLine = ({
  steps,
  currentIndex,
}: {
  steps?: unknown
  currentIndex?: unknown
}) =>
  positionLine({
    steps: stepsIn(steps),
    currentIndex: typeof currentIndex === 'number' ? currentIndex : 0,
  })
const stepsIn = (given: unknown): PlannedStep[] => (Array.isArray(given) ? given : [])

export const MAX_DISPLAY_WIDTH = DEFAULT_DISPLAY.width

/** The size of the picture that the model gets of a capture. */
export const targetDisplay = (width?: number, height?: number) =>
  standardView({ width, height }).display
