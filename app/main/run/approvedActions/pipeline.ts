import type { DisplayCalibration } from '../../../shared/records/displayCalibration'
import { isGroundedClick } from '../../fallback/goalActions/goalActions'
import { createResolveInputActions } from '../../fallback/resolveActions/resolveActions'
import { movesPointer } from '../../input/calibration'
import { lowerPrimitives } from '../../input/desktopPrimitives'
import type { InputAction } from '../../input/inputAction'
import type { Point } from '../../platform/desktop'
import type { ActionCtx, Chat } from './actionCtx'
import { isLaunchApp } from './actionRoute'
import { createClickTarget } from './clickTarget'
import { createPollLaunchForeground } from './launchCheck'
import type { ApprovedActionResult } from './result'
import { createTypingGate } from './typingGate'

const RUNNING_SECONDS = 4
const LOCATING_SECONDS = 25

export type RunOptions = {
  /** The application that the run works in. */
  focusApp: string | null
  /** Where the last click was, if nothing was done since. */
  previousLockedCapture: Point | null
}

/** Does with mouse and keyboard what the system has no better way for. */
export const createPipeline = (ctx: ActionCtx) => {
  const { input, prepareActionContext, emitStatus, platform } = ctx
  const resolveInputActions = createResolveInputActions(ctx)
  const clickTarget = createClickTarget(ctx)
  const refuseStrayKeys = createTypingGate(ctx)
  const pollLaunchForeground = createPollLaunchForeground(ctx)

  return async (
    chat: Chat,
    batch: InputAction[],
    { focusApp, previousLockedCapture }: RunOptions,
  ): Promise<ApprovedActionResult> => {
    // Fails before anything is done if the system has no keys for it.
    const steps = lowerPrimitives(batch, platform)
    const { conversationId, userGoal } = chat
    const calibrate = movesPointer(steps)
    const context = await prepareActionContext(conversationId, { calibrate })
    if (!context.ok) return context
    const { geometry, calibration, settingsState, apiKey } = context
    const click = steps.find(isGroundedClick)
    // Before a click, the program looks where the pointer is.
    if (!click && calibration && !calibration.skipped && !calibration.converged) {
      return { ok: false, error: calibrationError(calibration) }
    }

    if (click?.type === 'aimClick') {
      emitStatus(`Locating "${click.target}" on screen…`, LOCATING_SECONDS)
    }
    const access = { settingsState, apiKey }
    const resolved = await resolveInputActions(steps, { conversationId, userGoal, ...access })
    if (!resolved.ok) return resolved
    const { pendingClick, actions, notes } = resolved
    if (pendingClick) {
      const clicked = await clickTarget(chat, pendingClick, { calibration, previousLockedCapture })
      if (!clicked.ok || clicked.noProgress || actions.length === 0) return clicked
      // The click has given the keyboard to its target.
      const done = await input.runActions(actions, { geometry: clicked.geometry, calibration })
      await chat.note(`Automation: ${done.join('; ')}`)
      return { ...clicked, log: [clicked.log, ...done].join('; ') }
    }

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
