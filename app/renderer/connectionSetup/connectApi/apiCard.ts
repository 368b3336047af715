import { documentedOperations } from '../../../shared/documentedOperations'
import type { ConnectionToSave, SavedConnection } from '../../../shared/records/connections'
import type { ApiDraft, DraftedApi } from '../../../shared/records/connectorDraft'
import { whyNotCallable } from '../../../shared/whyNotCallable'
import { freeName } from '../freeName'
import { type CardOperation, type Choices, changedOperations } from '../operationList'

/** What the service drafts from: the documentation, and what the user has said. */
export type Sources = { name: string; urls: string[]; notes: string; corrections: string[] }
/** The saved connection that a card changes. */
type ExistingApi = { ref: string; def: ApiDraft }

export type ApiToSave = Extract<ConnectionToSave, { type: 'api' }>

/** An operation, with its address where it has one of its own. */
export type ApiOperation = CardOperation & { baseUrl: string | null }
/** One of the connections that a draft makes. The first one has the card's name. */
export type ApiPart = { name: string; spec: unknown; ops: ApiOperation[] }

/** All that the card for a web API shows. Each change makes a new record, so that what is saved is what was shown. */
export type ApiCard = Sources & {
  existing?: ExistingApi
  /** What the user has called their own connections to web APIs. */
  takenNames?: string[]
  draft: DraftedApi
  parts: ApiPart[]
  /** The parts that were saved before another one failed, by their places. */
  saved: Map<number, { wanted: ApiToSave; answer: SavedConnection }>
  description: string
  baseUrl: string
  key: string
  target: string
  /** The change that the user is about to ask for. */
  correction: string
  isDrafting: boolean
  isTrying: boolean
  /** What came of the last trial. */
  tried: string
  /** Whether the fields for name, description and address are open. */
  isDescribing: boolean
  error: string
}

export const newApiCard = (
  draft: DraftedApi,
  given: Sources & Pick<ApiCard, 'target' | 'existing' | 'takenNames'>,
): ApiCard => ({
  ...given,
  ...drafted(draft, given),
  saved: new Map(),
  key: '',
  correction: '',
  isDrafting: false,
  isTrying: false,
  tried: '',
  isDescribing: false,
  error: '',
})

/** All that a new draft replaces, also where the user has written over the last one. */
export const drafted = (
  draft: DraftedApi,
  { takenNames = [], existing }: Pick<ApiCard, 'takenNames' | 'existing'>,
) => ({
  draft,
  name: existing ? draft.api_name : freeName(draft.api_name, takenNames),
  description: draft.api_description,
  baseUrl: draft.api_base_url,
  parts: partsOf(draft, takenNames),
})

/** A new draft, with what the user has changed since they asked for it: the service cannot know of that. */
export const withNewerChanges = (
  news: ReturnType<typeof drafted>,
  asked: ApiCard,
  now: ApiCard,
) => {
  const newer = (field: 'name' | 'description' | 'baseUrl') =>
    now[field] === asked[field] ? news[field] : now[field]
  const before = new Set(asked.parts.flatMap(({ ops }) => ops))
  const chosen = now.parts.flatMap(({ ops }) => ops).filter((operation) => !before.has(operation))
  const withChoices = (operation: ApiOperation) => {
    const { enabled, effect } =
      chosen.find(({ detail }) => detail === operation.detail) ?? operation
    return { ...operation, enabled: enabled && !operation.problem, effect }
  }
  return {
    ...news,
    name: newer('name'),
    description: newer('description'),
    baseUrl: newer('baseUrl'),
    parts: news.parts.map((part) => ({ ...part, ops: part.ops.map(withChoices) })),
  }
}

/** Each has a name of its own: the user can choose another one only for the first. */
const partsOf = (draft: DraftedApi, takenNames: string[]) => {
  const taken = [...takenNames]
  return [draft, ...draft.more].map(({ api_name, api_spec }): ApiPart => {
    const name = freeName(api_name, taken)
    taken.push(name)
    return { name, spec: api_spec, ops: apiCardOps(api_spec, draft) }
  })
}

export const apiCardOps = (
  spec: unknown,
  { api_auth: auth, api_auth_param: authParam }: Pick<ApiDraft, 'api_auth' | 'api_auth_param'>,
): ApiOperation[] =>
  documentedOperations(spec).map((operation) => {
    const { id, method, path, baseUrl, summary, effect, enabled } = operation
    const problem = whyNotCallable(operation, { auth, authParam })
    return {
      label: summary || id,
      detail: `${method} ${baseUrl ?? ''}${path}`,
      isCode: true,
      baseUrl,
      effect,
      problem,
      enabled: enabled && !problem,
    }
  })

/** What a part of the card is saved as. Parts are told by their places. */
export const partName = ({ name, parts }: ApiCard, part: number) =>
  part === 0 ? name.trim() : (parts[part]?.name ?? '')

export const changedParts = (
  parts: ApiPart[],
  [partAt, operationAt]: [number, number],
  choices: Partial<Choices>,
) =>
  parts.map((part, at) =>
    at === partAt ? { ...part, ops: changedOperations(part.ops, operationAt, choices) } : part,
  )
