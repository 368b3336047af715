import {
  resolveModelForProvider,
  resolveVisionModelForProvider,
} from '../../../shared/defaultModel'
import type { SettingsState } from '../../../shared/records/settings'
import type { ModelRequest } from '../../modelAccess/callModel'
import { isModelMissing } from '../../modelAccess/modelErrors'

export type VisionSettings = ModelRequest['settingsState'] & Pick<SettingsState, 'visionModel'>

/**
 * Chooses the model that finds targets best. Where the provider does not have it, the one for everything else has to
 * do.
 */
export const createVisionModels = () => {
  /** The models that the provider does not have: each request for one of them would be lost. */
  const missing = new Set<string>()

  return ({ provider, visionModel, model }: VisionSettings) => {
    const chatModel = resolveModelForProvider(provider, model)
    const best = resolveVisionModelForProvider(provider, visionModel, model)
    const choose = () => (missing.has(best) ? chatModel : best)

    const ask = async <Answer>(question: (model: string) => Promise<Answer>): Promise<Answer> => {
      const chosen = choose()
      try {
        return await question(chosen)
      } catch (error) {
        if (chosen === chatModel || !isModelMissing(error)) throw error
        missing.add(chosen)
        return question(chatModel)
      }
    }
    return { name: choose(), ask }
  }
}
