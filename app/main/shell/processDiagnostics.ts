import type { Application, BrowserWindow } from '../platform/platform'
import { type Debug, summarizeError } from '../state/debugLog'

type Dependencies = {
  app: Pick<Application, 'on'>
  debug: Debug
  getMainWindow: () => BrowserWindow | null
}

/** Whatever crashes is logged, and the process runs on: it is what the user's schedules rely on. */
export const installProcessDiagnostics = ({ app, debug, getMainWindow }: Dependencies) => {
  process.on('uncaughtException', (error) => {
    debug('app.uncaughtException', summarizeError(error))
  })
  process.on('unhandledRejection', (reason) => {
    debug('app.unhandledRejection', summarizeError(reason))
  })
  app.on('child-process-gone', (_event, { type, reason, exitCode, name }) => {
    debug('app.childProcessGone', { type, reason, exitCode, name })
  })
  app.on('render-process-gone', (_event, page, { reason, exitCode }) => {
    debug('app.rendererGone', { reason, exitCode, url: page.getURL() })
    const isCrash = reason !== 'clean-exit' && reason !== 'killed'
    if (isCrash && getMainWindow()?.webContents === page) page.reload()
  })
}
