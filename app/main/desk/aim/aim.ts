import type { CallModel, ModelRequest } from '../../modelAccess/callModel'
import type { Point, Rectangle } from '../../platform/desktop'
import {
  type AimLog,
  emitAimLog,
  type GriddedPicture,
  gridResponseFormat,
  requestGridPass,
} from './gridPass'
import {
  type Capture,
  type CloseUp,
  type CoarsePicture,
  createAimPictures,
  type PictureTools,
} from './pictures'
import { coarseQuestion, fineQuestion, isLauncher, type WantedTarget } from './prompts'
import { createVisionModels, type VisionSettings } from './visionModel'

const MOST_VETOES = 2

export type AimRequest = WantedTarget &
  Capture &
  PictureTools &
  Pick<ModelRequest, 'apiKey'> & {
    settingsState: VisionSettings
    callModel: CallModel
    onLog?: AimLog['onLog']
  }
type Question = { system: string; userText: string }
type Where = CoarsePicture['where']
/** A place that was magnified to look for the target. */
type SearchedBlock = { cell: string; where: Where; blockRect: Rectangle }
/** A point of the capture, and the cells in which it was found. */
export type AimResult = Point & SearchedBlock & { subCell: string; log: string[] }

/** What an error also holds after places were looked at in vain. */
export type AimMiss = { aimVetoes?: SearchedBlock[] }

const chooseVisionModel = createVisionModels()

/**
 * Finds what is to be clicked with two questions to a model: in which cell of a grid it lies, and in which one once
 * that place is magnified. What is not seen there again does not count as found. It fails for what it does not find,
 * and the error then says where it has looked, as `aimVetoes`.
 */
export const aimAt = async (request: AimRequest): Promise<AimResult> => {
  const { target, surface, surfaceInferred, settingsState, apiKey, callModel, onLog } = request
  const { showScreen, showLauncher, magnify } = createAimPictures(request)
  const visionModel = chooseVisionModel(settingsState)
  const responseFormat = gridResponseFormat(settingsState.provider)
  const log: string[] = []
  const tell = (line: string) => emitAimLog(log, onLog, line)
  const vetoes: SearchedBlock[] = []

  const ask = async (pass: 'grid' | 'fine', question: Question, picture: GriddedPicture) => {
    const name = vetoes.length > 0 ? `re${pass}` : pass
    const names = { label: `Aim ${name}`, debugTag: `aim.${name}` }
    const asked = { ...names, ...question, ...picture, responseFormat, log, onLog }
    const { cell } = await visionModel.ask((modelOverride) =>
      requestGridPass({ ...asked, callModel, settingsState, apiKey, modelOverride }),
    )
    return cell
  }

  let picture = await (isLauncher(surface) ? showLauncher() : showScreen())
  await tell(begun(target, picture.where, visionModel.name))
  while (vetoes.length < MOST_VETOES) {
    const { where } = picture
    const coarse = await ask('grid', coarseQuestion(request, picture, vetoes.at(-1)?.cell), picture)
    if (!coarse) {
      const isFinal = where === 'full screen' || !surfaceInferred
      if (isFinal) throw missed(notVisible(target, where), vetoes)
      await tell(notInLauncher(target))
      picture = await showScreen()
      continue
    }

    const { id: cell } = coarse
    const seenAt = picture.pointIn(coarse)
    const closeUp = await magnify(seenAt)
    const { block: blockRect } = closeUp
    await tell(`Aim coarse — cell ${cell} (${where}), ${describeCloseUp(seenAt, closeUp)}`)
    const fine = await ask('fine', fineQuestion(request, closeUp), closeUp)
    if (fine) {
      const { x, y } = closeUp.pointIn(fine)
      await tell(`Aim point — fine cell ${fine.id}, capture (${x},${y}).`)
      return { x, y, log, cell, subCell: fine.id, blockRect, where }
    }
    vetoes.push({ cell, where, blockRect })
    const isLast = vetoes.length === MOST_VETOES
    const next = isLast ? '.' : ' — re-running the coarse pass with that feedback.'
    await tell(`Aim veto at cell ${cell}${next}`)
  }
  throw missed(notVerified(target, vetoes.at(-1)?.cell), vetoes)
}

const missed = (message: string, vetoes: SearchedBlock[]): Error & AimMiss =>
  Object.assign(new Error(message), vetoes.length > 0 && { aimVetoes: vetoes })

const begun = (target: string, where: Where, model: string) =>
  `Aim: locate "${target}" (grid on ${where}, then magnified fine grid) using ${model}.`
const notInLauncher = (target: string) =>
  `Aim: "${target}" is not on the launcher strip; the surface was inferred, so re-grounding on the full screen.`
const notVisible = (target: string, where: Where) =>
  `Aim: model reports "${target}" is not visible on the ${where}.`
const notVerified = (target: string, cell?: string) =>
  `Aim veto: "${target}" is not visible in the magnified block around cell ${cell} - refusing to click an unverified point.`
const describeCloseUp = ({ x, y }: Point, { block, upscale }: CloseUp) =>
  `capture center (${x},${y}); magnifying block (${block.x},${block.y}) ${block.width}x${block.height} at ${upscale}x.`
