import type { ComputerTool, ComputerUsePreviewTool } from 'openai/resources/responses/responses'
import { osEnvironment } from '../instructions'
import { isPreview } from './endpoint'

/** How a model is offered the computer. Only the preview models of earlier days are told its size. */
export const toolDef = (
  model: string,
  width: number,
  height: number,
  platform?: string,
  legacy = false,
): ComputerTool | ComputerUsePreviewTool =>
  legacy && isPreview(model)
    ? {
        type: 'computer_use_preview',
        display_width: width,
        display_height: height,
        environment: osEnvironment(platform),
      }
    : { type: 'computer' }
