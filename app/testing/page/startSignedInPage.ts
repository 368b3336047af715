import { startVelmoService } from '../velmoService/velmoService'
import { startMainPage } from './startMainPage'

/** Starts the main window of somebody who is signed in, and what stands for the service that they use. */
export const startSignedInPage = async (
  email: string,
  options?: Parameters<typeof startVelmoService>[0],
) => {
  const service = await startVelmoService(options)
  const mainPage = await startMainPage()
  const { account, project, apiKey } = service.createAccount(email)
  await mainPage.signIn(service.address, apiKey, email)
  const end = async () => {
    await mainPage.end()
    service.end()
  }
  return { ...mainPage, service, account, project, end }
}
