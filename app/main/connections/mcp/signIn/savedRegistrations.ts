import { lookUp } from '../../../../shared/lookUp'
import type { ConnectorsFile } from '../../saved/connectorsFile'
import type { SignInServer } from './discovery'
import { type Registration, register } from './registration'

type Dependencies = { file: Pick<ConnectorsFile, 'readClients' | 'changeClients'> }

/** What sign-in services know this program as. It is registered with each of them once. */
export const createSavedRegistrations = ({ file }: Dependencies) => {
  const find = async ({ registrationEndpoint }: SignInServer) =>
    lookUp(await file.readClients(), registrationEndpoint)

  const clientFor = async (server: SignInServer): Promise<Registration> => {
    const known = await find(server)
    if (known) return known
    const client = await register(server)
    // The file is no place for a secret, so the next sign-in registers again.
    if (!client.clientSecret) {
      await file.changeClients((clients) => {
        clients[server.registrationEndpoint] = client
      })
    }
    return client
  }
  const forgetClient = async (server: SignInServer) => {
    if (!(await find(server))) return
    await file.changeClients((clients) => {
      delete clients[server.registrationEndpoint]
    })
  }
  return { clientFor, forgetClient }
}
