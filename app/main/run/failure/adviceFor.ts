import { lookUp } from '../../../shared/lookUp'
import {
  type AddressSetting,
  addressIn,
  PROVIDER_ADDRESSES,
} from '../../../shared/providerAddresses'
import type { NonSecretSettings } from '../../../shared/records/settings'
import { NO_LOCAL_SERVICE } from '../../account/localService'
import {
  isModelError,
  isModelMissing,
  isPaymentDue,
  isRetryableStatus,
} from '../../modelAccess/modelErrors'
import { UNTRUSTED } from '../../platform/netError'
import { LOCAL_SITE } from '../../state/settings/settings'

export type AskedWith = Pick<NonSecretSettings, 'provider' | 'velmoBaseUrl'> &
  Partial<Pick<NonSecretSettings, AddressSetting>>

/** What the user can do about the error of a model that was asked with these settings. Null where its words say so. */
export const adviceFor = (error: unknown, settings: AskedWith) => {
  if (!isModelError(error)) return null
  const isHosted = settings.provider === 'velmolink'
  const isOwnAddress = hasOwnAddress(settings)
  if (error.kind === 'transport') {
    if (error.isUntrusted) return UNTRUSTED
    if (isHosted && settings.velmoBaseUrl === LOCAL_SITE) return NO_LOCAL_SERVICE
    // The hosted service chooses the model itself.
    if (error.isTimedOut && !isHosted) return TOO_SLOW
    return isOwnAddress ? CHECK_ADDRESS : null
  }
  if (error.kind !== 'api') return null
  const { status } = error
  if (isPaymentDue(error)) return ADD_CREDITS
  // The service says itself for how long it takes no more requests, which may be until tomorrow.
  if (status === 429) return 'Try again later.'
  if (isRetryableStatus(status)) return 'Try again in a moment.'
  if (isHosted) return null
  if (isModelMissing(error)) return isOwnAddress ? CHECK_ADDRESS_AND_MODEL : CHOOSE_MODEL
  if (status >= 300 && status <= 399) return isOwnAddress ? CHECK_ADDRESS : null
  // The key is known, but not allowed this, or not from here: some countries and networks are shut out.
  if (status === 403) return CHECK_ACCESS
  return status === 401 ? 'Check your key in Settings, then try again.' : null
}
const CHECK_ACCESS =
  'Check whether your key and your network may use this provider, then try again.'
const ADD_CREDITS = 'Add credits to your account with the model provider, then try again.'
const TOO_SLOW =
  'The model did not answer within two minutes. If your connection works, choose a quicker model.'
const CHECK_ADDRESS = 'Check the address in Settings, then try again.'
const CHECK_ADDRESS_AND_MODEL =
  'Check the address in Settings and the model below the message field, then try again. If only plans fail, the server cannot carry them out.'
const CHOOSE_MODEL = 'Choose another model, then try again.'

/** An address that the user has typed may be that of a site, or lack its "/v1". */
const hasOwnAddress = ({ provider, ...settings }: AskedWith) => {
  const setting = lookUp(ADDRESS_SETTINGS, provider)
  return setting !== undefined && addressIn(settings, setting) !== PROVIDER_ADDRESSES[setting]
}
const ADDRESS_SETTINGS: Readonly<Record<string, AddressSetting>> = {
  openai: 'openaiBaseUrl',
  anthropic: 'anthropicBaseUrl',
}
