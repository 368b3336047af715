import { type Check, checkForeground } from '../desk/operations/checks/verifyForegroundApp'
import { nativeActiveWindow } from './windowOperations'

export { GET_WINDOWS_OPTIONS, matchesExpected, meaningfulTokens } from '../windows/foregroundCheck'

/** Tells whether an application came to the front. Without another reader, it asks the system. */
export const verifyForegroundApp = ({
  getActiveWindow = nativeActiveWindow,
  ...check
}: Omit<Check, 'getActiveWindow'> & Partial<Pick<Check, 'getActiveWindow'>>) =>
  checkForeground({ getActiveWindow, ...check })
