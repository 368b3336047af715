import { SITE_NAME } from '../../../shared/releaseChannels'
import type { StoredValues } from '../files/keyValueFile'

/** The site of the program's former brand. This one is a placeholder, as today's sites are. */
const FORMER_SITE_DOMAIN = 'zobrinkle.example'

const SUCCESSORS = new Map<unknown, string>([
  ['zobrin', 'regular'],
  ['zobrin-claude', 'deep'],
])

type Build = { isPackaged: boolean }
type Migration = (settings: StoredValues, build: Build) => StoredValues

/** Brings settings that an earlier version stored up to date. Each step counts on those before it. */
export const migrateSettings: Migration = (stored, build) => {
  const steps = [
    offerHostedServiceOnly,
    takeOverFormerBrand,
    listWelcomedAccounts,
    endLocalProvider,
    dropUnused,
    replaceFormerModels,
    startRunsOnRegularModel,
    leaveForwardedSite,
  ]
  return steps.reduce((settings, step) => step(settings, build), stored)
}

const offerHostedServiceOnly: Migration = (settings, { isPackaged }) =>
  isPackaged && 'provider' in settings ? { ...settings, provider: 'velmolink' } : settings

/** The key is not taken over, since the service no longer takes it: the user signs in again. */
const takeOverFormerBrand: Migration = ({
  zobrinBaseUrl,
  zobrinAccountEmail,
  zobrinApiKeyEncrypted,
  ...settings
}) => ({
  ...settings,
  ...(settings.provider === 'zobrinkle' && { provider: 'velmolink' }),
  ...(isFilled(zobrinBaseUrl) && {
    velmoBaseUrl: zobrinBaseUrl.replaceAll(FORMER_SITE_DOMAIN, SITE_NAME),
  }),
  ...(isFilled(zobrinAccountEmail) && { velmoAccountEmail: zobrinAccountEmail }),
})

const listWelcomedAccounts: Migration = ({ welcomePageOpened, ...settings }) => {
  const email = normalizeEmail(settings.velmoAccountEmail)
  return welcomePageOpened === true && email
    ? { ...settings, welcomePageOpenedFor: [email] }
    : settings
}

const endLocalProvider: Migration = ({ localApiKey, localBaseUrl, ...settings }) =>
  settings.provider === 'local' ? { ...settings, provider: 'openai' } : settings

const dropUnused: Migration = ({ computerUseEffort, humanActsTimeoutSec, ...settings }) => settings

/** Has to be done before a model is looked up: the default would take the place of one with an old name. */
const replaceFormerModels: Migration = (settings) => {
  const { model, computerUseModel } = settings
  return {
    ...settings,
    model: SUCCESSORS.get(model) ?? model,
    computerUseModel: SUCCESSORS.get(computerUseModel) ?? computerUseModel,
  }
}

/** Runs change to the deep model by themselves when they need it. */
const startRunsOnRegularModel: Migration = (settings, { isPackaged }) =>
  isPackaged && settings.model === 'deep' ? { ...settings, model: 'regular' } : settings

/** "www" forwards to the bare domain, where the sign-in then ends, and is not recognised. */
const leaveForwardedSite: Migration = (settings) => {
  const [, scheme, domain] = /^(https?:\/\/)www\.(.*)$/.exec(String(settings.velmoBaseUrl)) ?? []
  return domain === SITE_NAME ? { ...settings, velmoBaseUrl: scheme + domain } : settings
}

const isFilled = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== ''

export const normalizeEmail = (email: unknown) =>
  typeof email === 'string' ? email.trim().toLowerCase() : ''
