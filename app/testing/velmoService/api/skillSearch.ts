import type { Item } from '../items'
import type { Project } from '../projects'

/** A skill with its project, and the name that tells it apart from all others. */
export type Skill = { name: string; item: Item; project: Project }

const ATTACHABLE_SCORE = 0.5

/** The skills that have some of these words in them, the best match first. */
export const rankSkills = (skills: Skill[], terms: string[]) => {
  const wanted = new Set(terms.flatMap(wordsIn))
  return skills
    .map((skill) => {
      const words = new Set(wordsIn(Object.values(skill.item.fields).join(' ')))
      const matched = [...wanted].filter((word) => words.has(word)).length
      const score = matched / wanted.size
      return { skill, matched, score, attachable: score >= ATTACHABLE_SCORE }
    })
    .filter(({ matched }) => matched > 0)
    .toSorted((a, b) => b.score - a.score)
}
const wordsIn = (text: string) => text.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? []

/** The skill that a model means, though it may have left out the project or named a wrong one. */
export const findSkill = (skills: Skill[], name: string) => {
  const wanted = name.trim().toLowerCase()
  if (!wanted) return
  const named = skills.map((skill) => ({ skill, name: skill.name.toLowerCase() }))
  const exact = named.find(({ name }) => name === wanted)
  if (exact) return exact.skill
  const namesakes = named.filter(({ name }) => withoutProject(name) === withoutProject(wanted))
  const similar = namesakes.length ? namesakes : named.filter(({ name }) => name.includes(wanted))
  return similar.length === 1 ? similar[0]?.skill : undefined
}
const withoutProject = (name: string) => name.slice(name.indexOf('/') + 1)
