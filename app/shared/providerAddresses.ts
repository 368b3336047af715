/** Where the providers are reached with the user's own key, by the settings that can name another address. */
export const PROVIDER_ADDRESSES = {
  openaiBaseUrl: 'https://api.openai.com/v1',
  anthropicBaseUrl: 'https://api.anthropic.com',
  metaBaseUrl: 'https://api.llama.com/v1',
}
