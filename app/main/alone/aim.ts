import { type AimRequest, aimAt } from '../desk/aim/aim'

export { gridResponseFormat, parseGridResponse } from '../desk/aim/gridPass'
export { isLikelyLauncherTarget } from '../desk/goalActions/clickSurface'
export { extractJsonObject } from '../modelAccess/answers/modelJson'

/** Finds what is to be clicked. Fails where a script has left out something that this needs. */
export const aimClickTarget = async (request: AimRequest) => {
  assertComplete(request)
  return aimAt(request)
}

const assertComplete = (request: Partial<AimRequest>) => {
  const { imageDataUrl, geometry } = request
  if (!imageDataUrl) throw new Error('Aim requires a screenshot.')
  if (!geometry?.captureWidth || !geometry.captureHeight) {
    throw new Error('Aim requires screenshot geometry.')
  }
  const missing = TOOLS.find(({ tool }) => !request[tool])
  if (missing) throw new Error(`Aim requires ${missing.what}.`)
}
const TOOLS = [
  { tool: 'cropImageDataUrl', what: 'a cropImageDataUrl function for the fine pass' },
  { tool: 'resizeDataUrl', what: 'a resizeDataUrl function for the grid passes' },
  { tool: 'overlayGridOnDataUrl', what: 'an overlayGridOnDataUrl function for the grid passes' },
] as const
