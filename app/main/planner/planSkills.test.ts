import { expect, test, vi } from 'vitest'
import { chooseSkills, contextTerms, type SkillHit } from './planSkills'

const none = { skills: [], listedSkills: [], skillQuery: null }
const weak = [2, 8]
/** The first is the best. */
const hits: SkillHit[] = [1, 2, 3, 4, 5, 6, 7, 8].map((number) => ({
  name: `Skill ${number}`,
  description: `About ${number}`,
  score: 1 / number,
  matched: 1,
  attachable: !weak.includes(number),
}))
const request = {
  skillCount: 30,
  projectScope: { projectId: 'project-1', platform: 'linux' },
  out: {
    goal: 'Send the report',
    steps: [{ title: 'It is sent', intent: 'Mail it', successCriterion: '', destructive: true }],
  },
  goal: 'send it',
}

test('the five best strong matches are attached, and all others listed', async () => {
  const searchSkills = vi.fn(async () => ({ ok: true as const, catalogue: 30, hits }))
  const debug = vi.fn()
  const keywords = [' Outlook ', ' ', ...Array(12).fill('PDF')]
  const out = { ...request.out, keywords }
  const selection = await chooseSkills({
    ...request,
    out,
    projectSkills: { searchSkills },
    debug,
  })

  const skillQuery = { terms: ['Outlook', ...Array(11).fill('PDF')], context: ['linux'] }
  expect(searchSkills).toHaveBeenCalledWith({ ...skillQuery, projectId: 'project-1' })
  expect(selection).toEqual({
    skills: ['Skill 1', 'Skill 3', 'Skill 4', 'Skill 5', 'Skill 6'],
    listedSkills: [2, 7, 8].map((n) => ({ name: `Skill ${n}`, description: `About ${n}` })),
    skillQuery,
  })
  const scores = [1, 0.33, 0.25, 0.2, 0.17]
  const line = { fallback: false, scores, candidates: 8, catalogue: 30 }
  expect(debug).toHaveBeenCalledWith('planner.skillsAttached', expect.objectContaining(line))
})

test('without keywords the words of the plan are searched for', async () => {
  const searchSkills = async () => ({ ok: true as const, catalogue: 30, hits: [] })
  const skillQuery = { terms: ['Send the report', 'It is sent Mail it'], context: ['linux'] }
  const selection = await chooseSkills({ ...request, projectSkills: { searchSkills } })
  expect(selection).toEqual({ ...none, skillQuery })
})

test('a plan goes ahead without skills when there are none or the service fails', async () => {
  const searchSkills = vi.fn(async () => ({ ok: false as const, error: 'busy', status: 503 }))
  const debug = vi.fn()
  const projectSkills = { searchSkills }
  expect(await chooseSkills({ ...request, skillCount: 0, projectSkills })).toEqual(none)
  expect(await chooseSkills(request)).toEqual(none)
  expect(searchSkills).not.toHaveBeenCalled()

  expect(await chooseSkills({ ...request, projectSkills, debug })).toEqual(none)
  const line = { status: 503, transport: false, error: 'busy' }
  expect(debug).toHaveBeenCalledWith('planner.skillSearchFailed', line)
})

test.each([
  {
    platform: 'darwin',
    front: { app: 'Safari', title: 'VelmoLink', ours: false },
    terms: ['mac', 'macos', 'Safari', 'VelmoLink'],
  },
  { platform: 'win32', front: { app: 'VelmoLink', title: 'Chat', ours: true }, terms: ['windows'] },
  { platform: 'linux', front: { app: 'Files', title: '', ours: false }, terms: ['linux', 'Files'] },
  {
    platform: 'linux',
    front: { app: 'Firefox', title: 'Your code is 482913 - Mail', ours: false },
    terms: ['linux', 'Firefox'],
  },
  { platform: 'haiku', front: null, terms: [] },
])('$platform with $front.app in front gives $terms', ({ platform, front, terms }) => {
  expect(contextTerms(platform, front)).toEqual(terms)
})
