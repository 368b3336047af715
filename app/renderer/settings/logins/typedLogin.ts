import type { Credential, LoginDraft } from '../../../shared/records/credential'
import { sameName } from '../../../shared/sameName'

/** What the form holds. */
export type TypedLogin = { name: string; site: string; username: string; secret: string }

/** Why what is typed cannot be saved, for the user. Empty when it can. `edited` is null for a new login. */
export const whyNotSaved = (
  typed: TypedLogin,
  edited: Credential | null,
  entries: Credential[],
) => {
  if (!typed.name) return 'A name is required.'
  if (edited) return ''
  return typed.secret ? takenBy(typed, entries) : 'A password is required.'
}

/** Added under a name that is there already, a login renews that one. The password of another account would be lost. */
const takenBy = (typed: TypedLogin, entries: Credential[]) => {
  const known = entries.find(({ kind, name }) => kind === 'login' && sameName(name, typed.name))
  const differs = (part: 'username' | 'site') =>
    known?.[part] && typed[part] && !sameName(known[part], typed[part])
  const other = (['username', 'site'] as const).find(differs)
  return known && other
    ? `"${known.name}" is already saved, for ${known[other]}. Choose another name, or edit that login.`
    : ''
}

/** A login that is edited can lose its site. One that is renewed keeps what is left out. */
export const loginDraft = (typed: TypedLogin, edited: Credential | null): LoginDraft => {
  if (edited) return { ...typed, id: edited.id }
  const { site, username } = typed
  return { ...typed, id: null, site: site || undefined, username: username || undefined }
}
