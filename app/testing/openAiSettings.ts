import type { SettingsState } from '../shared/records/settings'

/** The settings of a user with a key of OpenAI, who has changed nothing else. No server has an address in them. */
export const OPENAI_SETTINGS: SettingsState = {
  provider: 'openai',
  apiKeyPresent: true,
  providersWithKey: ['openai'],
  velmoSignedIn: false,
  velmoAccountEmail: '',
  model: '',
  visionModel: '',
  computerUseModel: '',
  useComputerUse: true,
  cuaLegacyComputerTool: false,
  autonomousMode: false,
  darkMode: false,
  velmoBaseUrl: '',
  openaiBaseUrl: '',
  anthropicBaseUrl: '',
  metaBaseUrl: '',
}
