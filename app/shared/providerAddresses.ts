/** The providers are reached here with the user's own key, unless the setting of this name has another address. */
export const PROVIDER_ADDRESSES = {
  openaiBaseUrl: 'https://api.openai.com/v1',
  anthropicBaseUrl: 'https://api.anthropic.com',
  metaBaseUrl: 'https://api.llama.com/v1',
}
export type AddressSetting = keyof typeof PROVIDER_ADDRESSES

/** Where a provider is reached with these settings. An empty address stands for the usual one. */
export const addressIn = (
  settings: Partial<Record<AddressSetting, string>>,
  setting: AddressSetting,
) => settings[setting] || PROVIDER_ADDRESSES[setting]
