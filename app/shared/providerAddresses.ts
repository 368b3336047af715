/** The providers are reached here with the user's own key, unless the setting of this name has another address. */
export const PROVIDER_ADDRESSES = {
  openaiBaseUrl: 'https://api.openai.com/v1',
  anthropicBaseUrl: 'https://api.anthropic.com',
  metaBaseUrl: 'https://api.llama.com/v1',
}
