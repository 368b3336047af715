import { documentIn } from '../../../shared/documentIn'
import type { Credential, Pin } from '../../../shared/records/credential'
import { normalizeName, sameName } from '../../../shared/sameName'

/** A window as the list of windows reports it, which may know only one of the two. */
export type Destination = { app?: string | null; title?: string | null }

/** Null when neither the application nor the title is known. */
export const normalizePin = (where?: Destination | null): Pin | null => {
  const pin = { app: normalizeName(where?.app), title: normalizeName(where?.title) }
  return pin.app || pin.title ? pin : null
}

export const samePin = (one: Pin, other: Pin) =>
  sameName(one.app, other.app) && sameName(pageIn(one), pageIn(other))
/** A page that counts in its title would be asked about time and again. Only an empty title stands for all windows. */
const pageIn = ({ title }: Pin) => documentIn(title) || title

/** Whether the user allowed a login to be typed into this window. */
export const pinMatches = (
  { pins = [] }: Partial<Pick<Credential, 'pins'>>,
  where?: Destination | null,
) => {
  const window = normalizePin(where)
  return window !== null && pins.some((pin) => covers(pin, window))
}
const covers = (pin: Pin, window: Pin) => {
  const known = normalizePin(pin)
  return known !== null && samePin(known, known.title ? window : { ...window, title: '' })
}

/** A pin as people and models read it. */
export const describePin = (where?: Destination | null) => {
  const pin = normalizePin(where)
  if (!pin) return 'an unknown window'
  return pin.title ? `${pin.app} - "${pin.title}"` : `${pin.app} (any window)`
}
