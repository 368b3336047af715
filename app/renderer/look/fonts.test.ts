import { afterAll, expect, test } from 'vitest'
import { startMainPage } from '../../testing/page/startMainPage'

const { open, end } = await startMainPage()
afterAll(end)
const page = await open()

test('letters that the page does not have yet are not loaded', async () => {
  const loaded = () =>
    page.evaluate(() =>
      [...document.fonts].filter(({ status }) => status === 'loaded').map(({ family }) => family),
    )
  await expect.poll(loaded).toEqual(['Inter', 'Nunito Sans'])
})

test.each([
  'IŞIK Çağrı İade, Łódź, Příliš žluťoučký',
  'Nguyễn Văn Đức gửi hóa đơn',
  'Nguyễn Văn Đức gửi hóa đơn'.normalize('NFD'),
])('all letters of "%s" come from one font', async (text) => {
  await page.evaluate((text) => {
    document.body.innerHTML = `<p>${text}</p><h1>${text}</h1>`
  }, text)
  const session = await page.context().newCDPSession(page)
  await session.send('DOM.enable')
  await session.send('CSS.enable')
  const fontsOf = async (selector: string) => {
    const { root } = await session.send('DOM.getDocument')
    const { nodeId } = await session.send('DOM.querySelector', { nodeId: root.nodeId, selector })
    const { fonts } = await session.send('CSS.getPlatformFontsForNode', { nodeId })
    return [...new Set(fonts.map(({ familyName }) => familyName))]
  }
  await expect.poll(() => fontsOf('p')).toEqual(['Inter'])
  await expect.poll(() => fontsOf('h1')).toHaveLength(1)
})
