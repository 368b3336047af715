import { afterAll, expect, test } from 'vitest'
import { IPC } from '../../shared/ipc'
import type { OverlayRunState } from '../../shared/records/overlayRunState'
import type { Plan } from '../../shared/records/plan'
import { examplePlan, exampleStep } from '../../testing/examplePlan'
import { findBarriers } from '../../testing/page/findBarriers'
import { inOneMoment } from '../../testing/page/inOneMoment'
import { startMainPage } from '../../testing/page/startMainPage'
import { storeChat } from '../../testing/page/storeChat'
import { takesPresses } from '../../testing/page/takesPresses'
import { waitUntil } from '../../testing/waitUntil'

const { shell, stores, open, openPage, nextStep, end } = await startMainPage()
afterAll(end)
const { overlay, pages } = shell

const TITLE = 'Write a <b>long</b> letter to each of the people on the list'
const planOf = (length: number, status: Plan['status']) =>
  examplePlan({
    status,
    steps: Array.from({ length }, (_, at) =>
      exampleStep({
        id: `step_${at}`,
        title: TITLE,
        status: at + 1 < length ? 'done' : 'active',
      }),
    ),
  })

const chat = await storeChat(stores.storage, 'Letters', ['Hello'])
await stores.storage.saveConversationPlan({ conversationId: chat.id, plan: planOf(2, 'done') })
// With this provider, nobody needs an account.
await stores.settings.setAll({ provider: 'openai' })
const mainPage = await open()
await mainPage.getByRole('button', { name: 'Toggle the watch overlay window' }).click()
const page = await openPage('overlay.html')

test('it shows the plan of the open chat until a run has its own', async () => {
  await page.getByText('done', { exact: true }).waitFor()
  expect(await page.getByRole('listitem').count()).toBe(2)

  await mainPage.getByRole('textbox', { name: 'Message' }).fill('What did you write?')
  await mainPage.keyboard.press('Enter')
  const { answer } = await nextStep()
  // The agent does so for each message, which may bring a plan of its own.
  overlay.clearPlan()
  await page.getByText('done', { exact: true }).waitFor({ state: 'hidden' })
  answer({ ok: true, kind: 'message' })
  await page.getByText('done', { exact: true }).waitFor()
})

test('endless motions take a few steps a second, and no picture more', async () => {
  overlay.setTurnState('ai')
  pages.tell(IPC.Events.Plan, planOf(2, 'running'))
  /** How far each motion without an end is, once all rest between two steps. */
  const readMotions = () =>
    page.evaluate(() => {
      const motions = document
        .getAnimations()
        .filter(({ effect }) => effect?.getComputedTiming().iterations === Infinity)
      return motions.length > 0 && motions.every(({ playState }) => playState === 'paused')
        ? motions.map(({ currentTime }) => Number(currentTime))
        : null
    })
  const [before = 0] = await waitUntil('all rest', readMotions)
  await waitUntil('they have moved on', async () => Number((await readMotions())?.[0]) > before)
})

type State = {
  turn: OverlayRunState['turn']
  details?: Partial<OverlayRunState>
  steps?: number
  said?: string
  shows: string
  buttons: string[]
}
test.each<State>([
  { turn: 'idle', shows: 'idle', buttons: ['Hide'] },
  {
    turn: 'ai',
    details: { stopHotkey: 'Ctrl+Alt+Esc' },
    steps: 12,
    shows: 'Ctrl+Alt+Esc stops',
    buttons: ['Stop'],
  },
  {
    turn: 'ai',
    details: { endsOnInput: true },
    shows: 'Move or type to stop',
    buttons: ['Stop'],
  },
  {
    turn: 'human',
    details: { timeoutMs: 5000, resumeAt: Date.now() + 3_600_000 },
    steps: 3,
    shows: 'Resumes 5s after you stop',
    buttons: ['Stop', 'Resume now'],
  },
  {
    turn: 'human',
    details: { timeoutMs: 5000, composing: true },
    steps: 3,
    said: `${TITLE}. `.repeat(30),
    shows: "You're writing to Velmo - it waits for you to send",
    buttons: ['Stop', 'Resume now'],
  },
  { turn: 'stopping', steps: 3, shows: 'Stopping after the current action…', buttons: [] },
])(
  'everyone can read $shows, in a window of its height',
  async ({ turn, details, steps = 0, said = '', shows, buttons }) => {
    overlay.setTurnState(turn, details)
    overlay.say(said)
    pages.tell(IPC.Events.Plan, steps > 0 ? planOf(steps, 'running') : null)
    pages.tell(IPC.Events.Status, { text: TITLE, etaSeconds: 9 })
    for (const darkMode of [false, true]) {
      pages.tell(IPC.Events.Theme, { darkMode })
      await page.locator(darkMode ? 'html.dark' : 'html:not(.dark)').waitFor()
      await page.getByText(shows, { exact: true }).waitFor()
      expect(await page.getByRole('button').allTextContents()).toEqual(buttons)
      expect(await findBarriers(page, { zooms: [1] })).toEqual([])
    }
    // The agent's own doings rest in the user's turn.
    expect(await page.getByText(`${TITLE}  ·`).isVisible()).toBe(turn !== 'human')
    // What others have written is only ever text.
    expect(await page.locator('b').count()).toBe(0)
    const unused = 'innerHeight - document.body.getBoundingClientRect().height'
    await expect.poll(() => page.evaluate(`Math.floor(${unused})`)).toBe(0)
  },
)

test.each([
  { name: 'Resume now', turn: 'human', channel: IPC.Turn.ResumeNow },
  { name: 'Hide', turn: 'idle', channel: IPC.Overlay.Hide },
] as const)('a double click on "$name" reaches nothing below', async ({ name, turn, channel }) => {
  let asked = 0
  pages.handle(channel, () => {
    asked++
    return { ok: true as const }
  })
  overlay.setTurnState(turn, { timeoutMs: 5000 })
  const button = page.getByRole('button', { name })
  await button.waitFor()
  await takesPresses(page)
  await inOneMoment(page, async () => {
    await button.dblclick()
    // The main process answers in order.
    await page.evaluate(`desktopAgent.invoke('${IPC.Settings.Get}')`)
    expect(asked).toBe(0)
  })
  await waitUntil('it is asked for', () => asked)
})
