import type { startVelmoService } from '../velmoService/velmoService'
import type { Random } from './random'
import type { Desktop } from './startDesktop'

type Service = Awaited<ReturnType<typeof startVelmoService>>
type Dependencies = {
  random: Random
  desktop: Desktop
  service: Service
  /** The page crashes, and another one takes its place. */
  losePage: () => Promise<void>
  /** The account of whoever is at the computer. */
  findAccount: () => ReturnType<Service['accounts']['find']>
}

/** What happens while people use the program, and is done by none of them. */
export const createEvents = ({
  random,
  desktop,
  service,
  losePage,
  findAccount,
}: Dependencies) => ({
  'sign out elsewhere': () => {
    // Somebody withdraws the key of this computer on the service's site.
    const account = findAccount()
    if (account) service.accounts.keys.withdrawAll(account)
  },
  'lock the keyring': desktop.lockKeyring,
  'lock the screen': () => {
    desktop.lockScreen()
    setTimeout(desktop.unlockScreen, random.pick([500, 5000, 30_000]))
  },
  'wake the computer': desktop.wake,
  'lose the page': losePage,
  'run out of credits': () => {
    const account = findAccount()
    if (!account) return
    const { balanceUsd } = account
    account.balanceUsd = 0
    setTimeout(() => {
      account.balanceUsd = balanceUsd
    }, 30_000)
  },
  'wait for a slow service': () => {
    const route = random.pick(['POST /v1/responses', 'GET /api/me', 'GET /api/projects/full'])
    setTimeout(service.disturb(route, 'late'), 5000)
  },
})
