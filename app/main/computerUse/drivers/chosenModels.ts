import { DEPRECATED_ANTHROPIC_MODELS, modelMatchesProvider } from '../../../shared/defaultModel'
import type { CuaDriverOptions } from './computerUseDriver'

/** Old settings still name these, which could use a computer once. */
const RETIRED_MODELS = ['computer-use-preview', ...DEPRECATED_ANTHROPIC_MODELS]

/** No page lets the user choose the model for runs, so a choice that no longer exists must not count. */
const isOffered = (model: string) =>
  // The hosted service's names for its models mean nothing to other providers.
  !RETIRED_MODELS.includes(model) && !modelMatchesProvider('velmolink', model)

type Settings = Pick<CuaDriverOptions['settingsState'], 'computerUseModel' | 'model'>

/** The models that the settings name for a run with a key of the user's own, the preferred one first. */
export const chosenModels = ({ computerUseModel, model }: Settings) =>
  [isOffered(computerUseModel) ? computerUseModel : '', model].filter(Boolean)
