import { DEPRECATED_ANTHROPIC_MODELS, modelMatchesProvider } from '../../../shared/defaultModel'
import type { CuaDriverOptions } from './computerUseDriver'

/** Old settings still name these, which could use a computer once. */
const RETIRED_MODELS = ['computer-use-preview', ...DEPRECATED_ANTHROPIC_MODELS]

/** No page shows the model for runs, so whoever has one that is gone could not choose another. */
const isOffered = (model: string) =>
  // The hosted service's names for its models mean nothing to other providers.
  !RETIRED_MODELS.includes(model) && !modelMatchesProvider('velmolink', model)

type Settings = Pick<CuaDriverOptions['settingsState'], 'computerUseModel' | 'model'>

/** The models that the settings name for a run with a key of the user's own. The first goes before the other. */
export const chosenModels = ({ computerUseModel, model }: Settings) =>
  [isOffered(computerUseModel) ? computerUseModel : '', model].filter(Boolean)
