import { z } from 'zod'
import { listOf, tableOf, wholeListOf } from '../../../shared/lists'

export const STORE_VERSION = 1

// Earlier versions left out what the connection card left out.
const words = z.string().nullish()
const entry = {
  id: z.string(),
  name: z.string(),
  description: z.string(),
  auth: words,
  auth_param: words,
  auth_help: words,
  /** The whole address, encrypted, where there is a key in it. What stands in the clear then lacks the key. */
  addressHex: z.string().optional(),
  /** When it was last saved, in milliseconds. */
  at: z.number(),
}
const SavedApiSchema = z.object({
  ...entry,
  base_url: z.string(),
  /** An OpenAPI document, also with the operations that the agent may not use. */
  spec: z.unknown(),
  source_urls: z.array(z.string()).nullish(),
  notes: words,
})
const SavedMcpSchema = z.object({
  ...entry,
  url: z.string(),
  tools: z.array(z.unknown()),
  protocol_version: words,
})
const GrantSchema = z.object({ hash: z.string(), label: z.string(), at: z.number() })
type Collections = {
  list: <Entry extends z.ZodType>(entry: Entry) => z.ZodType<z.infer<Entry>[]>
  table: <Entry extends z.ZodType>(entry: Entry) => z.ZodType<Record<string, z.infer<Entry>>>
}
const contentWith = ({ list, table }: Collections) =>
  z.object({
    version: z.literal(STORE_VERSION),
    owners: table(
      z.object({
        apis: list(SavedApiSchema),
        mcpServers: list(SavedMcpSchema),
        grants: list(GrantSchema),
        /** The seals of all connections and grants that are as their user has saved them, by id and by hash. */
        seals: table(z.string()).optional(),
      }),
    ),
    /** What sign-in services know this program by, under the addresses where it registered. */
    clients: table(z.object({ clientId: z.string() })).optional(),
  })
const ContentSchema = contentWith({
  list: wholeListOf,
  table: (entry) => z.record(z.string(), entry),
})
/** The seal of an entry fits only what was saved, down to the order of its fields. */
const asItStands = <Entry extends z.ZodType>(entry: Entry) =>
  z.custom<z.infer<Entry>>((value) => entry.safeParse(value).success)
const UsablePartSchema = contentWith({
  list: (entry) => listOf(asItStands(entry)),
  table: tableOf,
})

export type SavedApi = z.infer<typeof SavedApiSchema>
export type SavedMcp = z.infer<typeof SavedMcpSchema>
export type SavedEntry = SavedApi | SavedMcp
/** All that the file of the connections holds. */
export type Content = z.infer<typeof ContentSchema>
/** The part of one account. */
export type Own = Content['owners'][string]

export const isUsable = (content: unknown): content is Content =>
  ContentSchema.safeParse(content).success
/** What can still be read of a damaged file. Null when that is nothing. */
export const usablePart = (content: unknown) => UsablePartSchema.safeParse(content).data ?? null
