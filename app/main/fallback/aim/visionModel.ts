import {
  resolveModelForProvider,
  resolveVisionModelForProvider,
} from '../../../shared/defaultModel'
import type { SettingsState } from '../../../shared/records/settings'
import type { ModelRequest } from '../../modelAccess/callModel'
import { isModelError } from '../../modelAccess/modelErrors'

export type VisionSettings = ModelRequest['settingsState'] & Pick<SettingsState, 'visionModel'>

/** The model that finds targets best. Where the provider does not have it, that for everything else has to do. */
export const chooseVisionModel = ({ provider, visionModel, model }: VisionSettings) => {
  const chatModel = resolveModelForProvider(provider, model)
  let chosen = resolveVisionModelForProvider(provider, visionModel, model)
  const ask = async <Answer>(question: (model: string) => Promise<Answer>): Promise<Answer> => {
    try {
      return await question(chosen)
    } catch (error) {
      if (chosen === chatModel || !isNotFound(error)) throw error
      chosen = chatModel
      return question(chosen)
    }
  }
  return { name: chosen, ask }
}

const isNotFound = (error: unknown) =>
  isModelError(error) && error.kind === 'api' && error.status === 404
