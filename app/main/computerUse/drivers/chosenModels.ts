import type { CuaDriverOptions } from './computerUseDriver'

/** Old settings still name the first model that could use a computer. */
const RETIRED_MODEL = 'computer-use-preview'

type Settings = Pick<CuaDriverOptions['settingsState'], 'computerUseModel' | 'model'>

/** The models that the settings name for a run, of which the first goes before the other. */
export const chosenModels = ({ computerUseModel, model }: Settings) =>
  [computerUseModel === RETIRED_MODEL ? '' : computerUseModel, model].filter(Boolean)
