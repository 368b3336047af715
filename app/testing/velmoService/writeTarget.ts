type Dated = Record<'project_id' | 'project_name' | 'project_created_at', string>

const MAX_NAME_CHARS = 173

/** The project that every account begins with. */
export const starterName = (email: string) =>
  `${(email.split('@')[0]?.trim() || 'user').slice(0, MAX_NAME_CHARS)}'s desk`

/**
 * What may follow in the name of a starter project: where it was taken, a date, a date with its hour or time, or a
 * code.
 */
const TAIL = /^$| \d{4}-\d\d-\d\d(?: \d\d(?::\d\d:\d\d)?)?$| [a-z2-7]{4}$/

/** Picks the starter project among the user's own, or else the oldest. */
export const pickOwnProject = <Project extends Dated>(own: Project[], email: string) => {
  const starter = starterName(email).toLowerCase()
  const isStarter = ({ project_name }: Project) => {
    const name = project_name.trim().toLowerCase()
    return name.startsWith(starter) && TAIL.test(name.slice(starter.length))
  }
  const age = ({ project_created_at, project_id }: Project) => project_created_at + project_id
  const oldest = own.toSorted((a, b) => age(a).localeCompare(age(b)))
  const starters = oldest
    .filter(isStarter)
    .toSorted((a, b) => a.project_name.length - b.project_name.length)
  return starters[0] ?? oldest[0]
}
