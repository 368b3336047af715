import { withoutEndSlashes } from '../../../shared/address'
import { notSendable, unreachable } from '../../platform/netError'
import { exchange, isSendable, jsonBody } from '../../platform/webRequest'
import { type Debug, getLogContext, summarizeError } from '../debugLog'
import type { Settings } from '../settings/settings'
import { logTail } from './logTail'
import { type SnapshotSources, type StartupSnapshot, startupSnapshot } from './startupSnapshot'

/** A whole report gets through in this time on a slow line. */
const UPLOAD_TIMEOUT_MS = 60_000

const [SEND, NOT_NOW] = [0, 1]
const PROMPT = {
  type: 'error' as const,
  title: 'VelmoLink',
  message: 'VelmoLink ran into a problem.',
  detail:
    "Send a diagnostic report so we can fix it? It contains the app's technical log (events, window titles and error details), your app version and system info. It never includes screenshots, passwords, or the text of your messages.",
  buttons: ['Send report', 'Not now'],
  defaultId: SEND,
  cancelId: NOT_NOW,
  noLink: true,
}

type Problem = {
  trigger: 'uncaughtException' | 'rendererGone' | 'run' | 'feedback'
  error?: unknown
  /** The run in which it happened. Left out, it is the one that drives now. */
  runId?: string | null
}
type Outcome =
  | { ok: true }
  | { ok: false; skipped: 'already offered' | 'signed out' | 'declined' }
  | { ok: false; error: string }

export type Diagnostics = ReturnType<typeof createDiagnosticsController>
type Dependencies = SnapshotSources & {
  settings: Pick<Settings, 'getApiKey'>
  debug: Debug
  logPath: string
  showDialog: (options: typeof PROMPT) => Promise<{ response: number }>
  uploadTimeoutMs?: number
}

/** Sends the technical log to the makers, and only when the user says so. No operation fails. */
export const createDiagnosticsController = ({
  app,
  screen,
  settings,
  debug,
  logPath,
  showDialog,
  uploadTimeoutMs = UPLOAD_TIMEOUT_MS,
}: Dependencies) => {
  let offered = false

  const snapshot = () => startupSnapshot({ app, screen, settings })
  const getApiKey = () => settings.getApiKey('velmolink')

  const send = async (apiKey: string, problem: Problem): Promise<Outcome> => {
    const { trigger } = problem
    const failed = (reason: object, error: string) => {
      debug('diagnostics.failed', { ...reason, trigger })
      return { ok: false, error } as const
    }
    try {
      const report = buildReport({ ...problem, snapshot: snapshot(), logPath })
      const site = withoutEndSlashes(settings.getNonSecret().velmoBaseUrl)
      const url = `${site}/api/diagnostics`
      const headers = { authorization: `Bearer ${apiKey}`, 'content-type': 'application/json' }
      if (!isSendable(url, headers)) {
        return failed({ error: 'not sendable' }, notSendable('VelmoLink'))
      }
      const request = { method: 'POST', headers, body: jsonBody(report) }
      const { res } = await exchange(url, { ...request, timeoutMs: uploadTimeoutMs })
      const { ok, status } = res
      if (!ok) return failed({ status }, `diagnostics failed (${status})`)
      const { run_id: runId, log_text } = report
      debug('diagnostics.sent', { trigger, runId, logChars: log_text.length })
      return { ok: true }
    } catch (error) {
      const { name, code } = summarizeError(error)
      return failed({ error: name, code }, unreachable('VelmoLink'))
    }
  }

  /** Offers a report of a fault that the program cannot explain. The user is asked once per launch. */
  const offer = async ({ trigger, error }: Omit<Problem, 'runId'>): Promise<Outcome> => {
    // The user may answer hours later, during another run.
    const runId = currentRunId()
    const apiKey = await getApiKey()
    // Another offer may have come while the key was read.
    if (offered) return { ok: false, skipped: 'already offered' }
    if (!apiKey) return { ok: false, skipped: 'signed out' }
    offered = true
    const isWanted = await ask(trigger)
    return isWanted ? send(apiKey, { trigger, error, runId }) : { ok: false, skipped: 'declined' }
  }
  const ask = async (trigger: Problem['trigger']) => {
    try {
      const { response } = await showDialog(PROMPT)
      debug('diagnostics.prompt', { trigger, send: response === SEND })
      return response === SEND
    } catch (error) {
      debug('diagnostics.promptFailed', { trigger, ...summarizeError(error) })
      return false
    }
  }

  /** Asks nothing, since the user has ticked that the log of this run may go along. */
  const sendForRun = async ({ trigger, runId }: Omit<Problem, 'error'>): Promise<Outcome> => {
    const apiKey = await getApiKey()
    return apiKey ? send(apiKey, { trigger, runId }) : { ok: false, skipped: 'signed out' }
  }
  return { offer, sendForRun, snapshot }
}

/** The service's id of the run that drives now. */
const currentRunId = () => {
  const { _wrun: runId } = getLogContext()
  return runId ? String(runId) : null
}

type ReportSources = Problem & { snapshot: StartupSnapshot; logPath: string }

/** The names in the report are those that the hosted service reads. */
export const buildReport = ({
  trigger,
  error = null,
  snapshot,
  logPath,
  runId = currentRunId(),
}: ReportSources) => ({
  trigger,
  error: error === null ? null : summarizeError(error),
  app: snapshot,
  run_id: runId,
  log_text: logTail(logPath),
})
