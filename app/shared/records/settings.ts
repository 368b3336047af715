import { z } from 'zod'

/** The settings as pages and runs know them: no key is among them. */
export type SettingsState = NonSecretSettings & {
  /** For the current provider. */
  apiKeyPresent: boolean
  providersWithKey: string[]
  /** False also when the system does not let the key be read. */
  velmoSignedIn: boolean
}
export type NonSecretSettings = {
  /** "velmolink", "openai", "anthropic" or "meta". */
  provider: string
  /** Of the planner and the small requests around it. */
  model: string
  /** Finds click targets without computer use. Empty, it is the provider's default. */
  visionModel: string
  useComputerUse: boolean
  /** Approvals are granted in advance. */
  autonomousMode: boolean
  /** Empty, it is the same as `model`. */
  computerUseModel: string
  /** For developers: the older computer tools of both protocols. */
  cuaLegacyComputerTool: boolean
  darkMode: boolean
  openaiBaseUrl: string
  anthropicBaseUrl: string
  metaBaseUrl: string
  velmoBaseUrl: string
  velmoAccountEmail: string
}

const unlessWrong = <Field extends z.ZodType>(field: Field) => field.optional().catch(undefined)
const text = z.string()
const flag = unlessWrong(z.boolean())
const filledText = text.trim().min(1)

/** What a page may change. A field that does not fit changes nothing. */
export const SettingsChangeSchema = z.object({
  provider: unlessWrong(text.min(1)),
  model: unlessWrong(text),
  visionModel: unlessWrong(text.trim()),
  useComputerUse: flag,
  autonomousMode: flag,
  darkMode: flag,
  computerUseModel: unlessWrong(filledText),
  openaiBaseUrl: unlessWrong(text.trim()),
  anthropicBaseUrl: unlessWrong(text.trim()),
  velmoBaseUrl: unlessWrong(filledText.transform((address) => address.replace(/\/+$/, ''))),
  /** For the provider. */
  apiKey: unlessWrong(filledText),
})
export type SettingsChange = z.input<typeof SettingsChangeSchema>
