import { oneLine } from './oneLine'

export const normalizeName = oneLine

/** Names with the same key are the same name. */
export const nameKey = (name?: string | null) => normalizeName(name).toLowerCase()

export const sameName = (one: string, other: string) => nameKey(one) === nameKey(other)
