import { afterAll, expect, onTestFinished, test } from 'vitest'
import { MOMENT_MS } from '../../shared/moment'
import type { AgentStepResult } from '../../shared/records/agentStep'
import { planCard, startConversation } from '../../testing/page/startConversation'
import { takesPresses } from '../../testing/page/takesPresses'

const { desktop, page, field, card, nextStep, steps, type, begin, decline, end } =
  await startConversation()
afterAll(end)
const { press } = desktop

test('words on a card that takes none answer nothing', async () => {
  const answer = await begin('Send it')
  answer({ ok: true, kind: 'needsApproval', actions: [] })
  await card.waitFor()
  steps.length = 0
  await type('I see it ')
  expect(await card.isVisible()).toBe(true)
  expect(steps).toEqual([])
  await decline()
})

test.each<{ what: string; result: AgentStepResult; written: string }>([
  { what: 'a plan, which it changes', result: planCard, written: '"' },
  {
    what: 'a card that takes no words',
    result: { ok: true, kind: 'needsApproval', actions: [] },
    written: '',
  },
])('a space for a quotation mark or for Korean letters is no yes to $what', async (row) => {
  await desktop.ask('setxkbmap', 'us', 'intl')
  onTestFinished(async () => void (await desktop.ask('setxkbmap', 'us')))
  const answer = await begin('Send it')
  answer(row.result)
  await card.waitFor()
  await takesPresses(page)
  steps.length = 0
  await press('shift+space', 'dead_diaeresis', 'space')
  await expect.poll(() => field.inputValue()).toBe(row.written)
  await decline()
  expect(steps).toHaveLength(1)
  await field.fill('')
})

test('the text of a card is scrolled by the space bar, and with Shift back again', async () => {
  const answer = await begin('Send it')
  const userActionRequest = { action: 'Check one more invoice.\n'.repeat(200) }
  answer({ ok: true, kind: 'needsApproval', actions: [], userActionRequest })
  const text = card.locator('#decisionText')
  await text.focus()
  const scrolledBy = () => text.evaluate(({ scrollTop }) => scrollTop)
  await press('space')
  await expect.poll(scrolledBy).toBeGreaterThan(0)
  await press('shift+space')
  await expect.poll(scrolledBy).toBe(0)
  await decline()
})

test('a key that was held before the card came, or is for what lies over it, answers nothing', async () => {
  const answer = await begin('Send it')
  await page.evaluate(() => {
    addEventListener('keydown', ({ repeat, target }) => {
      const isOnCard = (target as Element).closest('#decisionPanel')
      if (repeat && isOnCard) document.title = 'held'
    })
  })
  // A busy page that is sent keys faster than it can take them does nothing else any more.
  await desktop.ask('xset', 'r', 'on', 'r', 'rate', '300', '5')
  await desktop.ask('xdotool', 'keydown', 'Return')
  answer(planCard)
  await expect.poll(() => page.title()).toBe('held')
  await desktop.ask('xdotool', 'keyup', 'Return')
  await desktop.ask('xset', 'r', 'off')

  await page.evaluate(() => document.querySelector<HTMLElement>('#permissionMenu')?.showPopover())
  await press('Escape', 'Escape')
  await expect.poll(() => page.locator(':popover-open').count()).toBe(0)
  await page.waitForTimeout(MOMENT_MS)
  expect(await card.isVisible()).toBe(true)
  await press('Escape')
  const declined = await nextStep()
  expect(declined.step).toMatchObject({ declinePlan: true })
  declined.answer({ ok: true, kind: 'message' })
})
