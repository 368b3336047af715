import { afterAll, expect, test } from 'vitest'
import { IPC } from '../../shared/ipc'
import { startMainPage } from '../../testing/mainPage'
import { startVelmoService } from '../../testing/velmoService'

const service = await startVelmoService()
const { desktop, stores, shell, open, end } = await startMainPage()
afterAll(async () => {
  await end()
  service.end()
})
const { apiKey } = service.createAccount('ann@velmo.test')
await stores.settings.setAll({ velmoBaseUrl: service.address })
await stores.settings.setApiKey('velmolink', apiKey)
stores.settings.setVelmoAccountEmail('ann@velmo.test')
const page = await open()

const press = (...keys: string[]) => desktop.ask('xdotool', 'key', ...keys)
const rail = (name: string) => page.getByRole('button', { name, exact: true })
const message = page.getByRole('textbox', { name: 'Message' })

test('a page covers the chat, which keeps what was written', async () => {
  await message.fill('Book a')
  await rail('Schedule').click()
  await page.getByRole('heading', { name: 'Schedule' }).waitFor()
  expect(await rail('Schedule').getAttribute('aria-current')).toBe('page')
  await press('x', 'Escape')
  await rail('Chats').click()
  await press('n')
  expect(await message.inputValue()).toBe('Book an')

  await rail('Tasks').click()
  shell.pages.tell(IPC.Events.AuthState, { signedIn: false, email: '' })
  await rail('Tasks').waitFor({ state: 'hidden' })
  await press('d')
  expect(await message.inputValue()).toBe('Book and')
})
