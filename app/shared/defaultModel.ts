import defaultModels from './defaultModels.json'
import { lookUp } from './lookUp'

export const DEFAULT_MODEL_BY_PROVIDER: Readonly<Record<string, string>> = defaultModels

/** The model that finds click targets best, which is seldom the one to chat with. */
export const DEFAULT_VISION_MODEL_BY_PROVIDER: Readonly<Record<string, string>> = {
  openai: 'gpt-5',
  anthropic: 'claude-sonnet-4-6',
}

/** Old settings still hold these ids, which the provider has retired. */
export const DEPRECATED_ANTHROPIC_MODELS: readonly string[] = [
  'claude-3-5-sonnet-latest',
  'claude-3-5-haiku-latest',
  'claude-3-5-sonnet-20240620',
  'claude-3-5-sonnet-20241022',
  'claude-3-5-haiku-20241022',
  'claude-3-7-sonnet-latest',
  'claude-3-7-sonnet-20250219',
  'claude-3-opus-latest',
  'claude-3-opus-20240229',
]

const MODEL_IDS: Readonly<Record<string, RegExp>> = {
  anthropic: /^claude/i,
  openai: /^(gpt-|o[0-9])/i,
  velmolink: /^(regular|deep)$/,
  meta: /^muse-/i,
}

export const defaultModelForProvider = (provider: string) =>
  lookUp(DEFAULT_MODEL_BY_PROVIDER, provider) ?? defaultModels.openai

export const modelMatchesProvider = (provider: string, model: string) =>
  model !== '' && (lookUp(MODEL_IDS, provider)?.test(model) ?? true)

/** The model that a request uses: the configured one where the provider still has it, else the default. */
export const resolveModelForProvider = (provider: string, configuredModel: unknown) => {
  const model = trimmed(configuredModel)
  const retired = provider === 'anthropic' && DEPRECATED_ANTHROPIC_MODELS.includes(model)
  return modelMatchesProvider(provider, model) && !retired
    ? model
    : defaultModelForProvider(provider)
}

/** The model that looks for click targets on a screenshot. */
export const resolveVisionModelForProvider = (
  provider: string,
  configuredVisionModel: unknown,
  configuredChatModel: unknown,
) => {
  const visionModel = trimmed(configuredVisionModel)
  if (modelMatchesProvider(provider, visionModel)) return visionModel
  return (
    lookUp(DEFAULT_VISION_MODEL_BY_PROVIDER, provider) ??
    resolveModelForProvider(provider, configuredChatModel)
  )
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
