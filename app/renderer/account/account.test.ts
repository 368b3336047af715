import { afterAll, expect, test } from 'vitest'
import { IPC } from '../../shared/ipc'
import { startMainPage } from '../../testing/mainPage'
import { startVelmoService } from '../../testing/velmoService'
import { waitUntil } from '../../testing/waitUntil'

declare const desktopAgent: { invoke(channel: string): Promise<unknown> }

const service = await startVelmoService()
const { desktop, stores, shell, open, nextStep, end } = await startMainPage()
afterAll(async () => {
  await end()
  service.end()
})
const { settings } = stores
await settings.setAll({ velmoBaseUrl: service.address })
const page = await open()
const { waitForWindow } = desktop
const dialog = (name: string) => page.getByRole('dialog', { name })
const balance = page.locator('#velmoBalance')

/** With the keyboard of the desktop, which knows no fields. */
const press = (...keys: string[]) => desktop.ask('xdotool', 'key', ...keys)
const type = (text: string) => desktop.ask('xdotool', 'type', text)

type Use = (role: 'button' | 'tab' | 'textbox', name: string) => Promise<unknown>
const byMouse: Use = (role, name) => page.getByRole(role, { name, exact: true }).click()
const byKeys: Use = async (role, name) => {
  const wanted = page.getByRole(role, { name, exact: true })
  await waitUntil(`Tab reaches "${name}"`, async () => {
    await press('Tab')
    return wanted.evaluate((element) => element === document.activeElement)
  })
  if (role === 'button') await press('Return')
}

test.each([
  { how: 'by mouse', use: byMouse, email: 'ann+unconfirmed@velmo.test' },
  { how: 'without a mouse', use: byKeys, email: 'bob+unconfirmed@velmo.test' },
])('an account is made, confirmed, used up, filled and left $how', async ({ use, email }) => {
  await dialog('Welcome to VelmoLink').waitFor()
  await use('button', 'Create a free account')
  await waitForWindow('Create an account')
  await type(email)
  await press('Tab')
  await type('wombat-pass\n')
  await dialog('Check your email').getByText(email).waitFor()
  await waitForWindow('VelmoLink')
  await type('12\n')
  await page.getByText("That code isn't right.").waitFor()
  const account = service.accounts.find(email)
  // In place of the wrong one.
  await type(`${account?.confirmationCode}\n`)
  await dialog('Check your email').waitFor({ state: 'hidden' })

  await use('button', email)
  expect(await balance.textContent()).toBe('$5.00')
  await press('Escape')

  Object.assign(account ?? {}, { balanceUsd: 0 })
  await use('textbox', 'Message')
  await type('Book a train\n')
  const { answer } = await nextStep()
  answer({ ok: false, error: 'No credits.', errorCode: 'velmo_no_credits' })
  await dialog("You're out of credits").getByText('Add credits to keep Velmo working.').waitFor()
  await use('button', 'Add credits')
  await waitForWindow('Credits')
  await press('Return')
  await waitForWindow('Checkout')
  await press('Return')
  await dialog("You're out of credits").waitFor({ state: 'hidden' })
  await press('Escape')
  await waitForWindow('VelmoLink')

  await use('button', email)
  expect(await balance.textContent()).toBe('$5.00')
  await use('button', 'Sign out')
  await dialog('Welcome to VelmoLink').waitFor()
  expect(await settings.getApiKey('velmolink')).toBe('')
})

/** As whoever was signed in before the program started. */
const signIn = async (email: string) => {
  const { account, apiKey } = service.createAccount(email, { balanceUsd: 0 })
  settings.setVelmoAccountEmail(email)
  await settings.setApiKey('velmolink', apiKey)
  await refresh()
  await dialog('Welcome to VelmoLink').waitFor({ state: 'hidden' })
  return account
}
const refresh = () => page.evaluate(() => desktopAgent.invoke('auth:refresh'))

test('the service ends a sign-in, and what was open of the account is closed', async () => {
  const account = await signIn('cleo@velmo.test')
  await press('ctrl+comma')
  await dialog('Settings').waitFor()
  service.accounts.keys.withdrawAll(account)
  await refresh()
  await dialog('Welcome to VelmoLink').waitFor()
  expect(await page.locator('dialog[open]').count()).toBe(1)
})

test('out of credits, whoever is writing finishes, and Escape leaves the card that waits below', async () => {
  await signIn('dora@velmo.test')
  await type('Book a train\n')
  const { answer } = await nextStep()
  shell.pages.tell(IPC.Events.Driving, { driving: true })
  await type('Not to')
  answer({ ok: true, kind: 'needsApproval', actions: [], stoppedByUser: true, outOfCredits: true })
  await type('day')
  await dialog("You're out of credits").waitFor()
  expect(await page.getByRole('textbox', { name: 'Message' }).inputValue()).toBe('Not today')
  await press('Escape')
  await dialog("You're out of credits").waitFor({ state: 'hidden' })
  await dialog('Out of credits').getByRole('button', { name: 'Continue' }).waitFor()
})
