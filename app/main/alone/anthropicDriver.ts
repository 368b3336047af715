import { createAnthropicCuDriver as createDriver } from '../computerUse/drivers/anthropicDriver/anthropicDriver'
import { anthropicView } from '../computerUse/drivers/anthropicDriver/pictures'
import { normalizeReply, readReply } from '../computerUse/drivers/anthropicDriver/reply'
import { cropDataUrl, resizeDataUrl } from './imageOps'

// The driver over the Messages interface, with the rules by which it reads and answers a model.
export { NOT_EXECUTED_AFTER_FAILURE } from '../computerUse/drivers/anthropicDriver/answers'
export { mapAnthropicAction, splitKeyCombo } from '../computerUse/drivers/anthropicDriver/members'
export {
  ANTHROPIC_ZOOM_LINE,
  COMPUTER_TOOL_TYPE,
  resolveBaseUrl,
  resolveModel,
} from '../computerUse/drivers/anthropicDriver/request'

type Options = Parameters<typeof createDriver>[0]
type Pictures = Pick<Options, 'crop' | 'resize'>

export const createAnthropicCuDriver = ({
  crop = cropDataUrl,
  resize = resizeDataUrl,
  ...options
}: Omit<Options, keyof Pictures> & Partial<Pictures>) => createDriver({ ...options, crop, resize })

/** The size of the picture that the model gets of a capture. */
export const targetDisplay = (width?: number, height?: number) =>
  anthropicView({ width, height }).display

/** What a reply says and asks for. Its places are on a picture of another scale than the capture. */
export const normalizeAnthropic = (raw: unknown, scaleX: number, scaleY: number) =>
  normalizeReply(readReply(raw), { x: scaleX, y: scaleY })
