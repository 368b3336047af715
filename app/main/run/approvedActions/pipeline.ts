import type { DisplayCalibration } from '../../../shared/records/displayCalibration'
import { createResolveInputActions } from '../../fallback/resolveActions'
import { movesPointer } from '../../input/calibration'
import { lowerPrimitives } from '../../input/desktopPrimitives'
import type { InputAction } from '../../input/inputAction'
import type { ActionCtx, Chat } from './actionCtx'
import { isLaunchApp } from './actionRoute'
import { createPollLaunchForeground } from './launchCheck'
import type { ApprovedActionResult } from './result'
import { createTypingGate } from './typingGate'

const RUNNING_SECONDS = 4

/** Does with mouse and keyboard what the system has no better way for. */
export const createPipeline = (ctx: ActionCtx) => {
  const { input, prepareActionContext, emitStatus, platform } = ctx
  const resolveInputActions = createResolveInputActions(ctx)
  const refuseStrayKeys = createTypingGate(ctx)
  const pollLaunchForeground = createPollLaunchForeground(ctx)

  return async (
    chat: Chat,
    batch: InputAction[],
    focusApp: string | null,
  ): Promise<ApprovedActionResult> => {
    // Fails before anything is done if the system has no keys for it.
    const steps = lowerPrimitives(batch, platform)
    const calibrate = movesPointer(steps)
    const context = await prepareActionContext(chat.conversationId, { calibrate })
    if (!context.ok) return context
    const { geometry, calibration } = context
    if (calibration && !calibration.skipped && !calibration.converged) {
      return { ok: false, error: calibrationError(calibration) }
    }

    const resolved = await resolveInputActions(steps)
    if (!resolved.ok) return resolved
    const { actions, notes } = resolved
    const launch = batch.find(isLaunchApp)
    // The launcher takes the keyboard from whatever has it.
    const strayError = launch ? null : await refuseStrayKeys(actions, focusApp)
    if (strayError) {
      await chat.note(strayError)
      return { ok: false, error: strayError }
    }

    emitStatus('Running actions…', RUNNING_SECONDS)
    const done = await input.runActions(actions, { geometry, calibration })
    const log = [...notes, ...done].join('; ') || 'No actions logged.'
    await chat.note(`Automation: ${log}`)
    const verify = launch ? await pollLaunchForeground(chat, launch.appName) : null
    return { ok: true, log, geometry, verify }
  }
}

const calibrationError = ({ maxError, log }: DisplayCalibration) =>
  `Calibration failed (remaining error ${maxError?.toFixed(1) ?? 'unknown'} px). ${log.at(-1) ?? ''} Enable Accessibility, quit and reopen the app, then try again.`
