import type { FeedbackRequest } from '../../shared/ipc'
import { createEndReports, type EndedRun } from '../account/reports/endReports'
import { postRun } from '../account/reports/postRun'
import { findReporter, type ReporterSettings } from '../account/reports/reporter'
import type { ReportQueue } from '../account/reports/reportQueue'
import { createRunFeedback, type FeedbackStores } from '../account/reports/runFeedback'
import type { MissedTask } from '../account/reports/runRow'
import { serviceBase } from '../account/serviceCall'
import type { Debug } from '../state/debugLog'
import { chatsOf, type GivenChats } from './givenChats'

type Sources = {
  settings: ReporterSettings
  /** Where a report waits that the service could not take. Without it, that report is lost. */
  queue?: Pick<ReportQueue, 'send'> | null
  debug?: Debug
}

let queueOfProcess: Sources['queue'] = null
/** For all reports from now on that are given no queue of their own. */
export const setQueue = (queue: Sources['queue']) => {
  queueOfProcess = queue
}

const reportsOf = ({ settings, queue = queueOfProcess, debug = () => {} }: Sources) => {
  const send: ReportQueue['send'] = async (payload, { apiKey }) =>
    postRun({ base: serviceBase(await settings.getAll()), apiKey, payload, debug })
  return createEndReports({ settings, queue: queue ?? { send }, debug })
}

type Ended = Sources &
  Omit<EndedRun, 'account'> & {
    /** Whose run it was. Left out, it is whoever is signed in. */
    account?: EndedRun['account']
    /** Left out, it is that of the plan's record. */
    model?: string | null
    /** A key that the settings do not have any more. */
    apiKey?: string
  }
/** Tells the service how a run has ended, or that it waits. */
export const reportRun = async (ended: Ended) => {
  const { plan, outcome, error, account, model, apiKey, ...sources } = ended
  const { settings } = sources
  const { warehouse } = plan
  if (!warehouse?.id || !outcome) return { ok: false, skipped: true } as const
  const { velmoAccountEmail: email } = await settings.getAll()
  const reporter = apiKey ? { apiKey, email } : account
  return reportsOf(sources).reportRun({
    plan: { ...plan, warehouse: { ...warehouse, ...(model !== undefined && { model }) } },
    outcome,
    error,
    account: reporter === undefined ? await findReporter(settings) : reporter,
  })
}

/** Tells the service of a task that was due and is gone. */
export const reportTaskMissing = ({ scheduledTaskId, taskId, ...sources }: Sources & MissedTask) =>
  reportsOf(sources).reportTaskMissing({ scheduledTaskId, taskId })

type Feedback = FeedbackRequest &
  Omit<FeedbackStores, 'storage'> &
  Pick<GivenChats, 'storage'> &
  Pick<Sources, 'debug'>
/** Tells the service what the user thinks of a run. */
export const sendRunFeedback = ({
  settings,
  storage,
  diagnostics,
  debug = () => {},
  ...feedback
}: Feedback) => {
  const sendAbout: ReportQueue['sendAbout'] = (_runId, send) => send()
  const chats = chatsOf({ storage })
  return createRunFeedback({ settings, storage: chats.storage, diagnostics, sendAbout, debug })(
    feedback,
  )
}
