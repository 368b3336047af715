import { isWebAddress } from '../../../shared/address'
import { orNull } from '../../../shared/orNull'
import type { SecretBox } from '../../state/credentials/credentialFile'
import { keysInAddress, shownAddress } from '../connection/keysInAddress'
import type { SavedEntry } from './connectorsContent'

/** Keeps the keys that stand in the addresses of connections out of their file, which has such an address encrypted. */
export const createHiddenKeys = (secretBox: SecretBox) => {
  // An entry is opened once, into one record: the operations of a long definition are read once for each record.
  const opened = new WeakMap<SavedEntry, SavedEntry>()
  const hidden = new WeakMap<SavedEntry, SavedEntry>()
  const pair = (inFile: SavedEntry, inUse: SavedEntry) => {
    opened.set(inFile, inUse)
    hidden.set(inUse, inFile)
  }

  /** An entry as it is used. While the keyring is locked, its address lacks the key. */
  const open = <Saved extends SavedEntry>(entry: Saved): Saved => {
    if (!opened.has(entry)) {
      const { addressHex, ...known } = entry
      const address = addressHex && decrypted(secretBox, addressHex)
      // What an earlier version has left in the clear stays as it is until it is saved anew.
      if (!address) hidden.set(entry, entry)
      else pair(entry, withAddress(known as Saved, address))
    }
    return (opened.get(entry) ?? entry) as Saved
  }

  /** An entry as it lies in the file. Fails where the system encrypts nothing. */
  const hide = <Saved extends SavedEntry>(entry: Saved): Saved => {
    if (!hidden.has(entry) && holdsKey(entry)) {
      const address = addressOf(entry)
      const addressHex = secretBox.encrypt(address)
      pair({ ...withAddress(entry, shownAddress(address)), addressHex }, entry)
    }
    return (hidden.get(entry) ?? entry) as Saved
  }

  return { open, hide }
}

/** Whether a key can be read in the entry. */
export const holdsKey = (entry: SavedEntry) => keysInAddress(addressOf(entry)).length > 0

const addressOf = (entry: SavedEntry) => ('url' in entry ? entry.url : entry.base_url)
/** The order of an entry's fields stays, as its seal asks for. */
const withAddress = <Saved extends SavedEntry>(entry: Saved, address: string): Saved =>
  'url' in entry ? { ...entry, url: address } : { ...entry, base_url: address }

/** Null while the keyring is locked, and for what is no address: somebody may have put another secret there. */
const decrypted = (secretBox: SecretBox, hex: string) => {
  const address = orNull(() => secretBox.decrypt(hex))
  return address !== null && isWebAddress(address) ? address : null
}
