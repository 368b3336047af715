import type { ServiceFailure } from '../shared/records/serviceFailure'

/** Why the service has refused, for the user. Its own codes would tell them nothing. */
export const sentenceOf = ({ error, message }: ServiceFailure, otherwise: string) =>
  message || (/^[a-z_]*$/.test(error) ? otherwise : error)
