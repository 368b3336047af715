import type { Settings } from '../../state/settings/settings'

/** Whose run is reported, with the key that sends the report. The e-mail is the one that the account's chats go by. */
export type Reporter = { apiKey: string; email: string }

/** Scripts know of no change of an account's e-mail. */
export type ReporterSettings = Pick<Settings, 'getAll' | 'getApiKey'> &
  Partial<Pick<Settings, 'accountOwner'>>

/** Whoever is signed in. Null while nobody is. */
export const findReporter = async (settings: ReporterSettings): Promise<Reporter | null> => {
  const apiKey = await settings.getApiKey('velmolink')
  if (!apiKey) return null
  return { apiKey, email: settings.accountOwner?.() ?? (await settings.getAll()).velmoAccountEmail }
}
