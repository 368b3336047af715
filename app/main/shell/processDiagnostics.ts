import type { Application } from '../platform/platform'
import { loggedPage } from '../platform/webRequest'
import { type Debug, summarizeError } from '../state/debugLog'
import type { Diagnostics } from '../state/diagnostics/diagnostics'
import type { PageBridge } from './pageBridge'

type Dependencies = {
  app: Pick<Application, 'on'>
  debug: Debug
  diagnostics: Pick<Diagnostics, 'offer'>
  pages: Pick<PageBridge, 'isOwn'>
}

/** Whatever crashes is logged, and the process runs on: it is what the user's schedules rely on. */
export const installProcessDiagnostics = ({ app, debug, diagnostics, pages }: Dependencies) => {
  process.on('uncaughtException', (error) => {
    debug('app.uncaughtException', summarizeError(error))
    diagnostics.offer({ trigger: 'uncaughtException', error })
  })
  process.on('unhandledRejection', (reason) => {
    debug('app.unhandledRejection', summarizeError(reason))
  })
  app.on('child-process-gone', (_event, { type, reason, exitCode, name }) => {
    debug('app.childProcessGone', { type, reason, exitCode, name })
  })
  app.on('render-process-gone', (_event, page, { reason, exitCode }) => {
    debug('app.rendererGone', { reason, exitCode, url: loggedPage(page.getURL()) })
    if (reason === 'clean-exit') return
    // Somebody ended it on purpose, which is no fault to report.
    if (reason !== 'killed') {
      diagnostics.offer({ trigger: 'rendererGone', error: `renderer ${reason} (exit ${exitCode})` })
    }
    if (pages.isOwn(page)) page.reload()
  })
}
