import { setTimeout as sleep } from 'node:timers/promises'
import { guessMode } from '../../../main/planner/modeRouter'
import { shortLine } from '../../../shared/oneLine'
import { createMind, markStep, planOf } from '../../mind'
import type { ModelAction } from '../../modelService/computerActions'
import type { ModelAnswer, ModelScript, ReceivedRequest } from '../../modelService/modelService'
import { createNote, type Note } from './note'

/** What a run is to write down, and how far it is. */
type Job = {
  wishes: string[]
  note: Note | null
  /** When the model last wrote. What was typed after the file was saved can only be seen on the screen. */
  wroteAt: number
  /** How often in a row the file has not been saved. */
  failures: number
  hasMarkedAll: boolean
}

const newJob = (): Job => ({
  wishes: [],
  note: null,
  wroteAt: 0,
  failures: 0,
  hasMarkedAll: false,
})

const INTRODUCTION =
  'I am a stand-in for the real models: I only write down what you want, so that you can watch Velmo at work.'
const ANSWER = 'I am only a stand-in for the real models. I write that down, too, and go on.'
const CLOSING =
  'Your note is written and saved. For Velmo to do what it says, choose a model provider in Settings.'
const NO_EDITOR =
  'I found no window with the note. Start "npm run service" in a terminal of the desktop that Velmo works on.'

const MAX_WISH_CHARS = 200
const MAX_FAILURES = 4
/** Real models take longer. This is enough to follow what happens. */
const THINKING_MS = 1000
const MAIN_KEY = process.platform === 'darwin' ? 'cmd' : 'ctrl'

type Options = {
  /** Where the notes are kept. */
  folder: string
  /** Lead to the desktop on which the editor opens. */
  env?: NodeJS.ProcessEnv
}

/** Stands in for the real models: it has any goal written down in an editor, where the user can watch and get in between. */
export const createStandIn = ({ folder, env = process.env }: Options): ModelScript => {
  const jobs = new Map<unknown, Job>()
  /** The service is told with each request which run it is for. */
  const jobOf = ({ headers }: ReceivedRequest) => {
    const run = headers['x-velmo-run-id']
    const job = jobs.get(run) ?? newJob()
    jobs.set(run, job)
    return job
  }
  const hear = (job: Job, texts: string[]) => {
    const wishes = texts.map((text) => shortLine(text, MAX_WISH_CHARS))
    job.wishes = [...new Set([...job.wishes, ...wishes])].filter(Boolean)
  }

  const plan: ModelScript = (request) => {
    const job = jobOf(request)
    hear(job, readWishes(request.text))
    const titles = job.wishes.map((wish, at) => `${at === 0 ? 'Write down' : 'Add'}: ${wish}`)
    return planOf('A stand-in writes your goal down', {
      'Open a new note': 'its window is there',
      ...Object.fromEntries(titles.map((title) => [title, 'the note says so'])),
    })
  }

  /** What is written while a plan is made or carried out. */
  const note: ModelScript = (request) => {
    const [, message = ''] = /Message: ([\s\S]*)$/.exec(request.text) ?? []
    const mode = message.trim().endsWith('?') ? 'ask' : guessMode(message)
    if (mode !== 'stop') hear(jobOf(request), [message])
    return JSON.stringify({ mode })
  }

  const drive: ModelScript = async (request) => {
    const isAsked = Boolean(request.body.tool_choice)
    const job = jobOf(request)
    hear(job, readFeedback(request.text))
    job.note ??= createNote(folder, env)
    if (!isAsked) job.note.open()
    await sleep(THINKING_MS)
    return isAsked ? ANSWER : workOn(job, job.note)
  }
  return createMind({ plan, note, drive })
}

/** The goal, and all changes to its plan. */
const readWishes = (text: string) => {
  const [, goal = ''] = /^User goal: (.*)$/m.exec(text) ?? []
  const [, changes = ''] = /^Changes the user asked for, in order:\n((?:- .*\n)*)/m.exec(text) ?? []
  return [goal, ...changes.split('\n').map((change) => change.slice('- '.length))]
}

/** What the user has added to a run that they had stopped. */
const readFeedback = (text: string) => {
  const [, feedback = ''] = /^While the run was stopped, the user added .*\n(.*)/m.exec(text) ?? []
  return [feedback]
}

/** Looks at the file as a real model does at the screen, and writes what is missing in it. */
const workOn = (job: Job, note: Note): ModelAnswer => {
  const { text, savedAt } = note.read()
  job.failures = savedAt < job.wroteAt ? job.failures + 1 : 0
  if (job.failures > MAX_FAILURES) return NO_EDITOR
  const toFront = { name: 'focusWindow', args: { appOrTitle: note.title } }
  // The user may have got in between when the text was typed, and not saved yet.
  if (job.failures % 2 === 1) return { calls: [toFront], actions: [SAVE], callsFirst: true }

  const lines = text.split(/\r?\n/)
  const missing = job.wishes.findIndex((wish) => !lines.includes(wish))
  if (missing === -1) {
    job.hasMarkedAll = !job.hasMarkedAll
    return job.hasMarkedAll ? markStep(job.wishes.length + 1) : CLOSING
  }
  const isFirst = job.wroteAt === 0
  job.wroteAt = Date.now()
  const line = `${text && '\n'}${job.wishes[missing]}`
  return {
    text: isFirst ? INTRODUCTION : '',
    // The keys are sent only when the window has come to the front.
    calls: [...markStep(missing + 1).calls, toFront],
    actions: [press('End'), { type: 'type', text: line }, SAVE],
    callsFirst: true,
  }
}

const press = (key: string): ModelAction => ({ type: 'keypress', keys: [MAIN_KEY, key] })
const SAVE = press('s')
