import { z } from 'zod'
import { listOf } from '../../../shared/lists'
import { beginningOf } from '../../../shared/oneLine'
import { type AskService, count, flag, text } from '../../account/askService'
import { platformOf } from '../projectScopes'
import { review } from './review'

/** How many skills a plan takes along and lists. */
const PLAN_SEARCH_LIMIT = 15
/** Models read the first 200. Plans keep them, and are saved and shown all through a run. */
const MAX_DESCRIPTION_CHARS = 1000

type ForChat = { projectId?: string | null }
type Search = ForChat & { terms: string[]; context?: string[]; limit?: number }

const SearchSchema = z.object({
  /** How many skills were searched. */
  catalogue: count,
  /** The best ones come first. */
  hits: listOf(
    z.object({
      /** Begins with the label of its project. */
      name: z.string(),
      skill_id: text,
      // Strangers write them, too.
      description: text.transform((words) => beginningOf(words, MAX_DESCRIPTION_CHARS)),
      access: text,
      score: count,
      matched: count,
      /** Whether it is strong enough for a plan to take it along unasked. */
      attachable: flag,
    }),
  ),
})

const TextsSchema = z.object({
  /** One entry for each name, in the order of the names. */
  skills: listOf(
    z.discriminatedUnion('ok', [
      z.object({
        requested: z.string(),
        ok: z.literal(true),
        name: z.string(),
        skill_id: z.string(),
        access: text,
        skill_description: text,
        skill_workflow: text,
        skill_pitfall: text,
      }),
      z.object({ requested: z.string(), ok: z.literal(false) }),
    ]),
  ),
})

const ListSchema = z.object({
  skills: listOf(
    z
      .object({
        skill_id: z.string(),
        skill_name: text,
        skill_description: text,
        skill_ai_review_status: review,
      })
      .transform((skill) => ({
        id: skill.skill_id,
        name: skill.skill_name,
        description: skill.skill_description,
        review: skill.skill_ai_review_status,
      })),
  ),
})

export type Skills = ReturnType<typeof createSkills>
type Dependencies = { ask: AskService; platform: string }

/** The skills of all projects that the account can read. Their texts stay on the service. */
export const createSkills = ({ ask, platform }: Dependencies) => ({
  searchSkills: ({ terms, context = [], projectId = null, limit = PLAN_SEARCH_LIMIT }: Search) =>
    ask(SearchSchema, 'POST', '/api/skills/search', {
      terms,
      context,
      project_id: projectId,
      platform: platformOf(platform),
      limit,
    }),

  readSkills: ({ names, projectId = null }: ForChat & { names: string[] }) =>
    ask(TextsSchema, 'POST', '/api/skills/read', {
      names,
      project_id: projectId,
      platform: platformOf(platform),
    }),

  /** Lists those that wait for their review, too. */
  listSkills: (projectId: string) =>
    ask(ListSchema, 'GET', `/api/projects/${encodeURIComponent(projectId)}/skills`),
})
