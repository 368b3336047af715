import { Entry } from '@napi-rs/keyring'

export const KEY_NAME = 'data key'

/** Fails where no keyring answers. The kernel would stand in for it, but forgets everything at shutdown. */
export const openEntry = (service: string) =>
  new Entry(service, KEY_NAME, { linux: { store: 'secret-service' } })
