import { afterAll, expect, test } from 'vitest'
import type { AgentStepResult } from '../../shared/records/agentStep'
import { exampleStep } from '../../testing/examplePlan'
import { findBarriers } from '../../testing/page/findBarriers'
import { isInView } from '../../testing/page/isInView'
import { resizePage } from '../../testing/page/resizePage'
import { planCard, startConversation } from '../../testing/page/startConversation'

const { page, field, card, begin, decline, end } = await startConversation()
afterAll(end)

const WORD = 'Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft'

test.each<{ result: AgentStepResult; shows: string }>([
  {
    result: {
      ...planCard,
      plan: {
        ...planCard.plan,
        goal: WORD,
        steps: [
          exampleStep({
            title: WORD,
            via: {
              connector: 'api:1',
              operation: 'send',
              kind: 'api',
              name: 'Mail',
              summary: `${WORD} `.repeat(3),
              effect: 'write',
            },
          }),
        ],
      },
    },
    shows: 'Run this plan?',
  },
  {
    result: {
      ok: true,
      kind: 'needsApproval',
      actions: [],
      userActionRequest: { action: WORD, choices: [WORD, `${WORD} `.repeat(3)] },
    },
    shows: 'Your turn',
  },
  {
    result: {
      ok: true,
      kind: 'needsApproval',
      actions: [],
      credentialRequest: { service: `\u202E${WORD} `.repeat(20) },
    },
    shows: 'Your turn: sign in',
  },
  {
    result: { ok: true, kind: 'needsApproval', actions: [], stoppedByUser: true },
    shows: 'Velmo stopped',
  },
])(
  'everybody can answer $shows, whatever somebody has written into it',
  async ({ result, shows }) => {
    const answer = await begin('Send it')
    answer(result)
    await card.getByText(shows).waitFor()
    expect(await isInView(card.getByRole('button').first(), card)).toBe(true)
    // This mark would turn the order of the program's own words.
    expect(await card.innerText()).not.toContain('\u202E')
    expect(await findBarriers(page)).toEqual([])
    await decline()
  },
)

const IN_ARABIC = 'هل أكتب إلى Ann أو Eve؟'
const { plan } = planCard

test.each<{ what: string; result: AgentStepResult }>([
  {
    what: 'a question',
    result: {
      ok: true,
      kind: 'needsApproval',
      actions: [],
      userActionRequest: { action: IN_ARABIC },
    },
  },
  {
    what: 'what tells that a step is done',
    result: {
      ...planCard,
      plan: { ...plan, steps: [exampleStep({ successCriterion: IN_ARABIC })] },
    },
  },
])('$what in Arabic keeps its order among English words', async ({ result }) => {
  const answer = await begin('Send it')
  answer(result)
  // No full stop follows its question mark.
  const text = card.getByText(IN_ARABIC, { exact: true })
  await text.waitFor()
  const [first = 0, ann = 0, eve = 0] = await text.evaluate(({ lastChild: written }) =>
    ['هل', 'Ann', 'Eve'].map((word) => {
      const range = new Range()
      range.setStart(written as Text, (written as Text).data.indexOf(word))
      range.setEnd(written as Text, range.startOffset + 1)
      return range.getBoundingClientRect().x
    }),
  )
  expect(first).toBeGreaterThan(ann)
  expect(ann).toBeGreaterThan(eve)
  await decline()
})

test.each([
  { width: 636, height: 434, deviceScaleFactor: 1.7 },
  { width: 400, height: 326, deviceScaleFactor: 2 },
])(
  'with letters of $deviceScaleFactor times their size, too, the chat can be read above a long plan',
  async (large) => {
    const answer = await begin('Send it')
    const steps = Array.from({ length: 9 }, () => exampleStep())
    answer({ ...planCard, plan: { ...planCard.plan, steps } })
    await card.getByText('Run this plan?').waitFor()
    const restore = await resizePage(page, large)
    await card.getByText('Run this plan?').hover()
    await page.mouse.wheel(0, -500)
    const lastWords = page.getByRole('log').getByText('Send it', { exact: true }).last()
    await expect.poll(() => isInView(lastWords, page.locator('.sheet'))).toBe(true)
    await restore()
    await decline()
  },
)

test('a letter that its user is asked about keeps its lines', async () => {
  const answer = await begin('Write to Ann')
  const userActionRequest = { action: 'May I send this?\n\nDear Ann\nSee you soon.\nBob' }
  answer({ ok: true, kind: 'needsApproval', actions: [], userActionRequest })
  await card.getByText('Dear Ann').waitFor()
  expect(await card.innerText()).toContain(`${userActionRequest.action}\nType your answer below`)
  await decline()
})

test('a long text in the message field leaves a question its answers, in the smallest window', async () => {
  const answer = await begin('Send it')
  const userActionRequest = { action: 'To whom?', choices: ['Ann', 'Bob', 'Eve', 'Lena'] }
  answer({ ok: true, kind: 'needsApproval', actions: [], userActionRequest })
  await card.getByText('To whom?').waitFor()
  const restore = await resizePage(page, { width: 800, height: 652 })
  await field.fill('Dear all,\n'.repeat(30))
  await expect.poll(() => isInView(card.getByRole('button').last(), card)).toBe(true)
  await field.fill('')
  await restore()
  await decline()
})

test('whoever comes back to a question has all of it read out, and what Enter would press', async () => {
  const answer = await begin('Book a seat')
  // In a test a page stays visible, whatever becomes of its window.
  await page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { value: true, configurable: true })
  })
  const userActionRequest = { action: 'Which seat?', choices: ['Window', 'Aisle'] }
  answer({ ok: true, kind: 'needsApproval', actions: [], userActionRequest })
  await card.waitFor()
  await page.evaluate(() => {
    Reflect.deleteProperty(document, 'hidden')
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await expect
    .poll(() => page.locator('#news').innerText())
    .toMatch(/Your turn\s+Velmo paused to ask: Which seat\? .*\s+Window, button/)
  await decline()
})
