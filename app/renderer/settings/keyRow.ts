import { lookUp } from '../../shared/lookUp'

const PROVIDER_NAMES = {
  openai: 'OpenAI',
  anthropic: 'Anthropic',
  meta: 'Meta',
  velmolink: 'VelmoLink',
}
export const providerLabel = (provider: string) =>
  lookUp(PROVIDER_NAMES, provider) ?? PROVIDER_NAMES.openai

/** What the field for the provider's key says. Null for the VelmoLink service, whose account has its own key. */
export const keyRow = (provider: string, hasKey: boolean) => {
  if (provider === 'velmolink') return null
  const name = providerLabel(provider)
  const need = hasKey ? 'A key is saved - leave blank to keep it.' : 'Required to chat.'
  return {
    label: `${name} API key`,
    hint: `Stored locally, only used for the selected provider. ${need}`,
    placeholder: hasKey ? 'Leave blank to keep saved key' : `Paste your ${name} key`,
  }
}
