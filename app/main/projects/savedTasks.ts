import { inPlainLetters } from '../../shared/asRead'
import { LETTER_OF_WORD } from '../../shared/letterOfWord'
import { plainLine, projectLabels, qualifiedName } from './projectNames'
import { type ProjectScope, scopeProjects } from './projectScopes'
import type { Project, ProjectsCache, Task } from './projectsCache'

export type SavedTask = ReturnType<typeof savedTasks>[number]

/** The tasks of some projects, by the names that models, pages and schedules know them by. */
export const savedTasks = (cache: ProjectsCache | null, projects: Project[]) => {
  const labels = projectLabels(cache)
  return projects.flatMap(({ project_id, project_name, tasks }) =>
    tasks.map(({ task_id, task_name, task_instructions: instructions }) => ({
      qualifiedName: qualifiedName(labels.get(project_id) ?? project_name, task_name),
      task_id,
      task_name,
      instructions,
      project_id,
    })),
  )
}

/** Finds tasks in all projects, whatever a chat may use. */
export const findTasksById = (cache: ProjectsCache | null, taskIds: ReadonlySet<string | null>) => {
  const isWanted = ({ task_id }: Task) => taskIds.has(task_id)
  const projects = (cache?.projects ?? [])
    .filter(({ tasks }) => tasks.some(isWanted))
    .map((project) => ({ ...project, tasks: project.tasks.filter(isWanted) }))
  return new Map(savedTasks(cache, projects).map((task) => [task.task_id, task]))
}
export const findTaskById = (cache: ProjectsCache | null, taskId: string | null) =>
  findTasksById(cache, new Set([taskId])).get(taskId ?? '') ?? null

/** The task that a goal names. */
export const findTaskInText = (cache: ProjectsCache | null, text: string, scope: ProjectScope) => {
  const tasks = savedTasks(cache, scopeProjects(cache, scope))
  // The goals of schedules name theirs like this, among words that may be the name of another one.
  const quoted = tasks.find(({ qualifiedName }) => text.includes(`"${qualifiedName}"`))
  const found = quoted ?? findLongestNamed(tasks, text)
  if (!found) return null
  const { qualifiedName: name, instructions, task_id } = found
  return { name, instructions, task_id }
}

/** The task with the longest name in a text, and of equal ones the first. */
const findLongestNamed = (tasks: SavedTask[], text: string) => {
  const plainText = inPlainLetters(text)
  let found: SavedTask | null = null
  let longest = 0
  for (const task of tasks) {
    const names = [task.qualifiedName, task.task_name]
    const named = names.find((name) => name.length > longest && isNamedIn(plainText, name))
    if (named === undefined) continue
    found = task
    longest = named.length
  }
  return found
}

/** The name has to begin a word: nobody who wants the latest invoice means the task "Test". Its end may be inflected. */
const isNamedIn = (plainText: string, name: string) => {
  const plainName = inPlainLetters(name)
  const mayFollow = (before: string) => !ENDS_IN_WORD.test(before) || !BEGINS_WORD.test(plainName)
  return plainText.split(plainName).slice(0, -1).some(mayFollow)
}
const ENDS_IN_WORD = new RegExp(`${LETTER_OF_WORD}$`, 'v')
const BEGINS_WORD = new RegExp(`^${LETTER_OF_WORD}`, 'v')

/** The one task that a model can mean by what it wrote: the name, its last part, or a piece of it. */
export const findTaskByName = (tasks: Map<string, SavedTask>, written: string) => {
  const exact = tasks.get(written)
  const wanted = inPlainLetters(written).trim()
  if (exact || !wanted) return exact ?? null

  const known = [...tasks].map(([name, task]) => ({ name: inPlainLetters(name), task }))
  const sameName = known.find(({ name }) => name === wanted)
  if (sameName) return sameName.task
  // The label of a project may have a slash itself, and so may the name of a task.
  const bareName = wanted.slice(wanted.indexOf('/') + 1)
  const sameTask = known.filter(
    ({ task }) => inPlainLetters(plainLine(task.task_name)) === bareName,
  )
  const [match, another] =
    sameTask.length > 0 ? sameTask : known.filter(({ name }) => name.includes(wanted))
  return match && !another ? match.task : null
}
