import { lookUp } from '../../../../shared/lookUp'
import type { ConnectorsFile } from '../../saved/connectorsFile'
import type { SignInServer } from './discovery'
import { register } from './registration'

type Dependencies = { file: Pick<ConnectorsFile, 'readClients' | 'changeClients'> }

/** What sign-in services know this program as. It is registered with each of them once. */
export const createSavedRegistrations = ({ file }: Dependencies) => {
  const findClient = async ({ registrationEndpoint }: SignInServer) =>
    lookUp(await file.readClients(), registrationEndpoint) ?? null

  const registerAt = async (server: SignInServer, redirectUri: string) => {
    const client = await register(server, { redirectUri })
    // The file is no place for a secret, so the next sign-in registers again.
    if (!client.clientSecret) {
      await file.changeClients((clients) => {
        clients[server.registrationEndpoint] = client
      })
    }
    return client
  }
  const forgetClient = async (server: SignInServer) => {
    if (!(await findClient(server))) return
    await file.changeClients((clients) => {
      delete clients[server.registrationEndpoint]
    })
  }
  return { findClient, registerAt, forgetClient }
}
