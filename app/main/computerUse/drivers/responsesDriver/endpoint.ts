import { withoutEndSlashes } from '../../../../shared/address'
import { defaultModelForProvider } from '../../../../shared/defaultModel'
import { lookUp } from '../../../../shared/lookUp'
import { addressIn } from '../../../../shared/providerAddresses'
import { chosenModels } from '../chosenModels'
import type { CuaDriverOptions } from '../computerUseDriver'

type Settings = CuaDriverOptions['settingsState']

const LABELS: Readonly<Record<string, string>> = { velmolink: 'VelmoLink', meta: 'Meta' }
export const providerLabel = ({ provider }: Settings) =>
  lookUp(LABELS, provider) ?? 'OpenAI Responses'

export const resolveBaseUrl = (settings: Settings) => {
  const { provider, velmoBaseUrl } = settings
  if (provider === 'velmolink') return `${withoutEndSlashes(velmoBaseUrl)}/v1`
  return addressIn(settings, provider === 'meta' ? 'metaBaseUrl' : 'openaiBaseUrl')
}

export const resolveModel = (settings: Settings) => {
  const { provider, cuaLegacyComputerTool } = settings
  const defaultModel = defaultModelForProvider(provider)
  // The hosted service has names of its own for its models.
  if (provider === 'velmolink') return defaultModel
  const [chosen = defaultModel] = chosenModels(settings)
  const isOffered = provider === 'meta' || cuaLegacyComputerTool || !isPreview(chosen)
  // The one that the user chats with may not be able to use a computer.
  return isOffered ? chosen : defaultModel
}

export const isPreview = (model: string) => /preview/i.test(model)
