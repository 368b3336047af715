import type { CallModel, ModelRequest } from '../../modelAccess/callModel'
import type { Point, Rectangle } from '../../platform/desktop'
import { createRequestGridPass, type GriddedPicture } from './gridPass'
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

export type Aim = ReturnType<typeof createAim>
type Dependencies = PictureTools & { callModel: CallModel; log: (line: string) => void }
export type AimRequest = WantedTarget &
  Capture &
  Pick<ModelRequest, 'apiKey'> & { settingsState: VisionSettings }
/** A point of the capture, and the cells in which it was found. */
type Aimed = { ok: true; point: Point; subCell: string } & SearchedBlock
type AimMiss = { ok: false; error: string; vetoes: SearchedBlock[] }
type Where = CoarsePicture['where']
type SearchedBlock = { cell: string; where: Where; blockRect: Rectangle }
type Question = { system: string; userText: string }

/**
 * Finds what is to be clicked with two questions to a model: in which cell of a grid it lies, and in which one once
 * that place is magnified. What is not seen there again does not count as found.
 */
export const createAim = ({ nativeImage, overlayGrid, callModel, log }: Dependencies) => {
  const requestGridPass = createRequestGridPass({ callModel, log })
  const showCapture = createAimPictures({ nativeImage, overlayGrid })
  const chooseVisionModel = createVisionModels()

  const aimClickTarget = async (request: AimRequest): Promise<Aimed | AimMiss> => {
    const { target, surface, surfaceInferred, settingsState, apiKey } = request
    const { showScreen, showLauncher, magnify } = showCapture(request)
    const visionModel = chooseVisionModel(settingsState)
    const vetoes: SearchedBlock[] = []
    const miss = (error: string): AimMiss => ({ ok: false, error, vetoes })
    const ask = (pass: 'grid' | 'fine', question: Question, picture: GriddedPicture) => {
      const name = vetoes.length > 0 ? `re${pass}` : pass
      const names = { label: `Aim ${name}`, debugTag: `aim.${name}` }
      return visionModel.ask((modelOverride) =>
        requestGridPass({ ...question, ...names, picture, settingsState, apiKey, modelOverride }),
      )
    }

    let picture = isLauncher(surface) ? showLauncher() : showScreen()
    log(begun(target, picture.where, visionModel.name))
    while (vetoes.length < MOST_VETOES) {
      const { where } = picture
      const question = coarseQuestion(request, picture, vetoes.at(-1)?.cell)
      const coarse = await ask('grid', question, picture)
      if (!coarse.ok) return miss(coarse.error)
      if (!coarse.cell) {
        if (where === 'full screen' || !surfaceInferred) return miss(notVisible(target, where))
        log(notInLauncher(target))
        picture = showScreen()
        continue
      }

      const cell = coarse.cell.id
      const seenAt = picture.pointIn(coarse.cell)
      const closeUp = magnify(seenAt)
      const { block: blockRect } = closeUp
      log(`Aim coarse — cell ${cell} (${where}), ${describeCloseUp(seenAt, closeUp)}`)
      const fine = await ask('fine', fineQuestion(request, closeUp), closeUp)
      if (!fine.ok) return miss(fine.error)
      if (fine.cell) {
        const point = closeUp.pointIn(fine.cell)
        log(`Aim point — fine cell ${fine.cell.id}, capture (${point.x},${point.y}).`)
        return { ok: true, point, subCell: fine.cell.id, cell, where, blockRect }
      }
      vetoes.push({ cell, where, blockRect })
      log(`Aim veto at cell ${cell}.`)
    }
    return miss(notVerified(target, vetoes.at(-1)?.cell))
  }
  return { aimClickTarget }
}

const begun = (target: string, where: Where, model: string) =>
  `Aim: locate "${target}" (grid on ${where}, then magnified fine grid) using ${model}.`
const notInLauncher = (target: string) =>
  `Aim: "${target}" is not on the launcher strip; the surface was inferred, so re-grounding on the full screen.`
const notVisible = (target: string, where: Where) =>
  `Aim: model reports "${target}" is not visible on the ${where}.`
const notVerified = (target: string, cell?: string) =>
  `Aim veto: "${target}" is not visible in the magnified block around cell ${cell} - refusing to click an unverified point.`
const describeCloseUp = ({ x, y }: Point, { block, width }: CloseUp) =>
  `capture center (${x},${y}); magnifying block (${block.x},${block.y}) ${block.width}x${block.height} at ${width / block.width}x.`
