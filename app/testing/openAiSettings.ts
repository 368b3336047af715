/** For questions to a model of OpenAI, when no server is to be asked. */
export const OPENAI_SETTINGS = {
  provider: 'openai',
  model: 'gpt-5.4',
  visionModel: '',
  velmoBaseUrl: '',
  openaiBaseUrl: '',
  anthropicBaseUrl: '',
  metaBaseUrl: '',
}
