import type { ConnectionRow } from '../../../shared/records/connections'
import type { Credential, Pin } from '../../../shared/records/credential'
import { hostsText } from '../../connectionSetup/connectionWords'
import { dayText } from '../../look/dates'

/** A window that a login may be typed into. */
export const describeCredentialPin = ({ app, title }: Pin) =>
  title ? `${app} - "${title}"` : `${app} (any window)`

/** What the two lines of an entry say, in parts. A connection may have another name since its key was saved. */
export const credentialLines = (
  entry: Credential,
  connections: Pick<ConnectionRow, 'ref' | 'name'>[] = [],
) => {
  const { kind, name, site, username, pins, connector, at } = entry
  const saved = `saved ${dayText(at)}`
  if (kind !== 'login') {
    const what = kind === 'apiKey' ? 'API key' : 'sign-in'
    const known = connections.find(({ ref }) => ref === connector?.ref)
    return {
      title: [known?.name || connector?.label || name, what],
      details: [`only sent to ${hostsText(connector?.hosts ?? [])}`, saved],
    }
  }
  const windows = pins.length > 0 ? pins.map(describeCredentialPin) : ['no window approved yet']
  return {
    title: [name, username].filter(Boolean),
    details: [site, ...windows, saved].filter(Boolean),
  }
}
