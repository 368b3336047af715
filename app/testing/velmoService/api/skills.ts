import { z } from 'zod'
import type { Account } from '../accounts'
import { check } from '../check'
import { type Items, nameOf } from '../items'
import { accessTo, labelOf, type Projects } from '../projects'
import { describeProject } from './projects'
import type { ApiRoutes } from './routes'
import { findSkill, rankSkills, type Skill } from './skillSearch'

type Dependencies = { projects: Projects; items: Items }

const ScopeSchema = z.object({
  project_id: z.string().nullish(),
  platform: z.enum(['mac', 'windows']).nullish(),
})
type Scope = z.infer<typeof ScopeSchema>
const SearchSchema = ScopeSchema.extend({
  terms: z.array(z.string()),
  limit: z.number().default(15),
})
const ReadSchema = ScopeSchema.extend({ names: z.array(z.string()) })

export const skillRoutes = ({ projects, items }: Dependencies): ApiRoutes => {
  /** All skills that the account may use on its system, those of the chat's project first. */
  const listSkills = (account: Account, { project_id, platform = null }: Scope): Skill[] => {
    const all = projects.list(account)
    const current = all.filter((project) => project.project_id === project_id)
    const others = all.filter(
      (project) =>
        project.project_id !== project_id &&
        !project.blockedBy.includes(account.email) &&
        (project.project_platform === null || project.project_platform === platform),
    )
    return [...current, ...others].flatMap((project) =>
      items
        .listApproved(project, 'skill')
        .map((item) => ({ name: `${labelOf(project, all)}/${nameOf(item)}`, item, project })),
    )
  }

  return {
    'GET /api/projects/*/skills': ({ account, ids: [id] }) => ({
      skills: items.list(projects.findReadable(account, id), 'skill').map(items.describe),
    }),
    'POST /api/learned-skills': ({ account, body }) => {
      const project = projects.findWriteTarget(account, body.project_id)
      const earlier = items.findByName(project, 'skill', String(body.skill_name))
      const skill = items.describe(items.save('skill', project, body, earlier))
      return { skill, project: describeProject(project), updated: Boolean(earlier) }
    },
    'POST /api/skills/search': ({ account, body }) => {
      const { terms, limit, ...scope } = check(SearchSchema, body)
      const skills = listSkills(account, scope)
      const hits = rankSkills(skills, terms).slice(0, limit)
      return {
        catalogue: skills.length,
        hits: hits.map(({ skill: { name, item, project }, ...match }) => ({
          name,
          skill_id: item.id,
          description: item.fields.skill_description,
          access: accessTo(project, account),
          ...match,
        })),
      }
    },
    'POST /api/skills/read': ({ account, body }) => {
      const { names, ...scope } = check(ReadSchema, body)
      const skills = listSkills(account, scope)
      return {
        skills: names.map((requested) => {
          const skill = findSkill(skills, requested)
          if (!skill) return { requested, ok: false }
          const { name, item, project } = skill
          const access = accessTo(project, account)
          return { requested, ok: true, access, ...items.describe(item), name }
        }),
      }
    },
  }
}
