import { SITE_NAME } from '../../shared/releaseChannels'
import { type ProjectScope, scopeProjects } from './projectScopes'
import type { ProjectsCache } from './projectsCache'
import { savedTasks } from './savedTasks'
import { type SkillSummary, skillLine } from './skillTexts'

export const MAX_INDEX_CHARS = 8000
/** Many tasks must not leave the skills without room. */
export const MAX_TASK_INDEX_CHARS = 2500
export const MAX_LISTED_SKILLS = 10
const PROJECTS_PAGE = `${SITE_NAME}/projects`

export type KnownSkills = {
  /** The names of those that the model has read already. */
  preloaded?: string[]
  /** More skills that may fit, the best first. */
  listed?: SkillSummary[]
}
type Index = KnownSkills & {
  /** The label of the chat's project, if there are others that it comes before. */
  preferredProject?: string
  taskNames: string[]
  skillCount: number
}

/** What a run's system prompt says of saved tasks and skills. Empty when there are none. */
export const projectIndexText = ({
  preferredProject,
  taskNames,
  skillCount,
  preloaded = [],
  listed = [],
}: Index) => {
  if (taskNames.length === 0 && skillCount === 0) return ''
  const read = new Set(preloaded.map((name) => name.toLowerCase()))
  const tasks = fitTasks(taskNames)
  const skills = fitLines(unreadSkills(listed, read).map(skillLine), MAX_INDEX_CHARS - tasks.used)
  return [
    'Your VelmoLink account has saved tasks and skills, organized by project.',
    ...(preferredProject ? [precedenceLine(preferredProject)] : []),
    ...taskSection(tasks),
    ...skillSection(skills.taken),
    ...searchSection(skillCount - read.size - skills.taken.length),
  ].join('\n')
}

/** The tasks that a chat may use, as the planner is told of them. */
export const taskIndexLines = (cache: ProjectsCache | null, scope: ProjectScope) => {
  const tasks = savedTasks(cache, scopeProjects(cache, scope))
  return fitTasks(tasks.map(({ qualifiedName }) => qualifiedName)).taken.join('\n')
}

const precedenceLine = (project: string) =>
  `The current project is "${project}". When one of its tasks or skills and one from another project both fit, use the current project's.`

const taskSection = ({ taken, dropped }: FittingLines) => {
  if (taken.length === 0) return []
  return [
    'To run a saved task the user refers to, call the loadTask tool with its exact name and follow the returned instructions.',
    'Available tasks:',
    ...taken,
    ...(dropped > 0
      ? [`…and ${dropped} more tasks not listed (see ${PROJECTS_PAGE} for all).`]
      : []),
  ]
}

const skillSection = (lines: string[]) => {
  if (lines.length === 0) return []
  return [
    'Other saved skills that may apply here (before work that matches one, call the loadProjectSkill tool with its exact name):',
    ...lines,
  ]
}

const searchSection = (count: number) => {
  if (count <= 0) return []
  return [
    `${count} more saved ${count === 1 ? 'skill' : 'skills'} can be searched: when you reach work that none of the loaded or listed skills covers, call the searchSkills tool with a few words about it (the app, the site, the kind of work), then loadProjectSkill the match.`,
  ]
}

const unreadSkills = (listed: SkillSummary[], read: Set<string>) => {
  const unread = new Map<string, SkillSummary>()
  for (const skill of listed) {
    const name = skill.name.toLowerCase()
    if (name && !read.has(name) && !unread.has(name)) unread.set(name, skill)
  }
  return [...unread.values()].slice(0, MAX_LISTED_SKILLS)
}

type FittingLines = ReturnType<typeof fitLines>
const fitTasks = (names: string[]) =>
  fitLines(
    names.map((name) => `- ${name}`),
    MAX_TASK_INDEX_CHARS,
  )

/** Ends at the first line that does not fit, so that no later one overtakes it. */
const fitLines = (lines: string[], maxChars: number) => {
  let used = 0
  let count = 0
  for (const { length } of lines) {
    if (used + length + 1 > maxChars) break
    used += length + 1
    count += 1
  }
  return { taken: lines.slice(0, count), dropped: lines.length - count, used }
}
