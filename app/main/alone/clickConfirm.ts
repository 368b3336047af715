import { type ClickRequest, confirmClick } from '../desk/operations/checks/clickConfirm'

// What makes sure that a click lands on its target: the pointer is where it was sent, and models see the target there.
export { alignCursorToCapture, alignCursorToCell } from '../desk/operations/checks/alignCursor'
export {
  HALF_CELL_TOLERANCE_PX,
  PRECISE_CAPTURE_TOLERANCE_PX,
  verifyClickTarget,
} from '../desk/operations/checks/clickConfirm'
export {
  locateCursorCell,
  locateTargetCell,
  parseTargetCellResponse,
} from '../desk/operations/checks/visionTarget'

type Request = Omit<ClickRequest, 'refreshImageDataUrl'> & {
  /** The screen as it is now, for a script that cannot take a new picture. */
  imageDataUrl?: string
  refreshImageDataUrl?: () => Promise<string | null>
}

/** Puts the pointer on a target, and tells whether it is there. */
export const confirmClickReady = ({
  imageDataUrl = '',
  refreshImageDataUrl,
  ...request
}: Request) => {
  let newest = imageDataUrl
  return confirmClick({
    ...request,
    refreshImageDataUrl: async () => {
      newest = (await refreshImageDataUrl?.()) || newest
      return newest
    },
  })
}
