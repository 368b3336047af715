import { z } from 'zod'
import { asRecord } from '../../../shared/isRecord'
import { listOf, readable } from '../../../shared/lists'
import { count, flag, text, textOrNull } from '../../account/askService'
import type { ApiSummary, McpSummary, Project } from '../projectsCache'
import { boundedInstructions } from '../skillTexts'

const TaskSchema = z.object({
  task_id: z.string(),
  task_name: text,
  task_instructions: text.transform(boundedInstructions),
})

const ProjectSchema = z
  .object({
    project_id: z.string(),
    project_name: text,
    access: text,
    p2u_role: text,
    project_is_default: flag,
    project_platform: textOrNull,
    is_blocked: flag,
    owner_email: textOrNull,
    project_created_at: textOrNull,
    pending_count: count,
    rejected_count: count,
    tasks: listOf(TaskSchema),
    skill_count: count,
    apis: listOf(z.custom<ApiSummary>((api) => typeof asRecord(api).api_id === 'string')),
    mcp_servers: listOf(
      z.custom<McpSummary>((server) => typeof asRecord(server).mcp_server_id === 'string'),
    ),
  })
  .transform(
    ({ project_is_default, project_platform, project_created_at, ...project }): Project => ({
      ...project,
      is_default: project_is_default,
      platform: project_platform,
      created_at: project_created_at,
    }),
  )

/** All that the account can read, as the service sends it. */
export const SnapshotSchema = z.object({
  current_project_id: textOrNull,
  projects: z.array(z.unknown()).default([]).transform(readable(ProjectSchema)),
})
