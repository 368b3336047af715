import { z } from 'zod'
import { withoutEndSlashes } from '../address'
import { PROVIDER_ADDRESSES } from '../providerAddresses'

const text = z.string()
const filledText = text.trim().min(1)
const flag = z.boolean()

/** All settings but the keys. Each has a default, which also counts where the file holds what does not fit. */
export const NonSecretSettingsSchema = z.object({
  /** "velmolink", "openai", "anthropic" or "meta". */
  provider: text.min(1).catch('velmolink'),
  /** The planner asks it, and so do the small requests around a run. Empty stands for the provider's default. */
  model: text.catch(''),
  /** The model that finds click targets without computer use. Empty stands for the provider's default. */
  visionModel: text.trim().catch(''),
  useComputerUse: flag.catch(true),
  /** Approvals are granted in advance. */
  autonomousMode: flag.catch(false),
  /** Empty stands for `model`. */
  computerUseModel: filledText.catch(''),
  /** Developers can go back to the older computer tools of both protocols. */
  cuaLegacyComputerTool: flag.catch(false),
  darkMode: flag.catch(false),
  openaiBaseUrl: text.trim().catch(PROVIDER_ADDRESSES.openaiBaseUrl),
  anthropicBaseUrl: text.trim().catch(PROVIDER_ADDRESSES.anthropicBaseUrl),
  metaBaseUrl: text.trim().catch(PROVIDER_ADDRESSES.metaBaseUrl),
  /** Empty stands for the site that the build belongs to. */
  velmoBaseUrl: filledText.transform(withoutEndSlashes).catch(''),
  velmoAccountEmail: text.catch(''),
})
export type NonSecretSettings = z.infer<typeof NonSecretSettingsSchema>

/** The settings as pages and runs know them: no key is among them. */
export type SettingsState = NonSecretSettings & {
  /** Whether there is a key for the provider. */
  apiKeyPresent: boolean
  providersWithKey: string[]
  /** False also when the system does not let the key be read. */
  velmoSignedIn: boolean
}

/** A setting that is left out, or does not fit, changes nothing. */
const change = <Value extends z.ZodType>(setting: z.ZodCatch<Value>) =>
  setting.unwrap().optional().catch(undefined)
const { shape } = NonSecretSettingsSchema

/** What a page may change. */
export const SettingsChangeSchema = z.object({
  provider: change(shape.provider),
  model: change(shape.model),
  visionModel: change(shape.visionModel),
  useComputerUse: change(shape.useComputerUse),
  autonomousMode: change(shape.autonomousMode),
  darkMode: change(shape.darkMode),
  computerUseModel: change(shape.computerUseModel),
  openaiBaseUrl: change(shape.openaiBaseUrl),
  anthropicBaseUrl: change(shape.anthropicBaseUrl),
  velmoBaseUrl: change(shape.velmoBaseUrl),
  /** The key of the provider. */
  apiKey: filledText.optional().catch(undefined),
})
export type SettingsChange = z.input<typeof SettingsChangeSchema>
