import type { ServiceFailure } from '../../shared/records/serviceFailure'

/** A request that has failed counts as one that was refused. */
export const asRefusal = ({ message }: Error) => ({ ok: false as const, error: message })

/** Why the service has refused, for the user. Its own codes would tell them nothing. */
export const sentenceOf = ({ error, message }: ServiceFailure, otherwise: string) =>
  message || (/^[a-z_]*$/.test(error) ? otherwise : error)
