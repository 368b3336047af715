import { resolveModelForProvider } from '../../shared/defaultModel'
import type { SettingsState } from '../../shared/records/settings'
import type { Point, Size } from '../platform/desktop'
import { roundHalfUp } from '../screen/roundHalfUp'

type Standard = Size & { mostPixels?: number }
/**
 * Clicks hit best on pictures of about these widths. Anthropic refuses pictures of more than 5 MB, as one of an upright
 * screen could be without a limit to its pixels.
 */
export const ANTHROPIC_DISPLAY: Standard = { width: 1280, height: 800, mostPixels: 1280 * 1024 }
export const STANDARD_DISPLAY = { width: 1440, height: 900 }

/** The screen as it was captured. */
export type Capture = { imageDataUrl?: string } & Partial<Size>

/** How a model sees the screen. */
export type View = {
  /** The size of the capture. */
  size: Size
  /** The size of the picture that the model gets. */
  display: Size
  /** How many pixels of the capture are in one of the picture. */
  scale: Point
}

/** What the settings' model sees when it is asked about the screen: as much as when it uses the computer. */
export const viewFor = (
  { provider, model }: Pick<SettingsState, 'provider' | 'model'>,
  capture: Partial<Size>,
) => {
  // The hosted service calls one of Anthropic's models "deep".
  const isOfAnthropic =
    provider === 'anthropic' || resolveModelForProvider(provider, model) === 'deep'
  return viewWithin(isOfAnthropic ? ANTHROPIC_DISPLAY : STANDARD_DISPLAY, capture)
}

/** No picture is wider than the standard one, which also stands for a capture whose size nobody knows. */
export const viewWithin = (standard: Standard, capture: Partial<Size>): View => {
  const size = {
    width: capture.width || standard.width,
    height: capture.height || standard.height,
  }
  const { mostPixels = Number.POSITIVE_INFINITY } = standard
  const widest = Math.floor(Math.sqrt((mostPixels * size.width) / size.height))
  const width = Math.min(size.width, standard.width, widest)
  const height = roundHalfUp((size.height * width) / size.width)
  return {
    size,
    display: { width, height },
    scale: { x: size.width / width, y: size.height / height },
  }
}

/** The capture as large as the model gets it. One that fits keeps its own pixels. */
export const fitToView = (
  imageDataUrl: string,
  { display, scale }: View,
  resize: (dataUrl: string, size: Size) => string,
) => (scale.x === 1 ? imageDataUrl : resize(imageDataUrl, display))
