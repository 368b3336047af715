import type { Settings } from '../../state/settings/settings'

/** Whose run is reported, with the key that sends the report. */
export type Reporter = { apiKey: string; email: string }

export type ReporterSettings = Pick<Settings, 'getAll' | 'getApiKey'>

/** Whoever is signed in. Null while nobody is. */
export const findReporter = async (settings: ReporterSettings): Promise<Reporter | null> => {
  const apiKey = await settings.getApiKey('velmolink')
  return apiKey ? { apiKey, email: (await settings.getAll()).velmoAccountEmail } : null
}
