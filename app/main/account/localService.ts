import { exchange } from '../platform/webRequest'
import { LOCAL_SITE } from '../state/settings/settings'

const ANSWER_MS = 3000

/** The keys that open the settings, also for whoever is not signed in. */
export const SETTINGS_KEYS = process.platform === 'darwin' ? 'Cmd+,' : 'Ctrl+,'

/** Why nobody can sign in from a checkout: many developers have a server of their own at the service's port. */
export const PORT_TAKEN = `Another program answers at ${LOCAL_SITE}, where VelmoLink expects its service. End it and start "npm run service", or press ${SETTINGS_KEYS} to use your own key for a model provider.`

/** What somebody who runs the program from a checkout can do when the service does not answer. */
export const NO_LOCAL_SERVICE =
  'No VelmoLink service answers on this computer. Start it with "npm run service" in another terminal, then try again.'

/** Whether another program answers there: the service would ask for an account's key. */
export const isOtherServer = (address: string) =>
  exchange(`${address}/api/me`, { method: 'GET', headers: {}, timeoutMs: ANSWER_MS }).then(
    ({ res }) => res.status !== 401,
    () => false,
  )
