import { parseAddress } from '../../shared/address'

/** Any other address could start any program of the computer. */
export const isWebAddress = (address: string) =>
  /^https?:$/.test(parseAddress(address)?.protocol ?? '')
