import { z } from 'zod'
import { looksLikeSecret } from '../../../main/state/secretPatterns'
import { check } from '../check'
import { refuse } from '../http'

const DraftRequest = z.object({
  name: z.string(),
  urls: z.array(z.string()).default([]),
  notes: z.string().default(''),
  corrections: z.array(z.string()).default([]),
  previous: z.looseObject({}).nullish(),
})

/** What a model might make of an API's documentation. This one has read nothing. */
export const draftApi = (body: unknown) => {
  const { name, urls, notes, corrections, previous } = check(DraftRequest, body)
  if (looksLikeSecret(notes)) refuse(400, 'connector_notes_secret')
  if (!urls.length && !notes && !previous) refuse(400, 'draft_needs_source')
  const source = { source: 'draft', read: urls, questions: [] }
  if (previous) {
    const api_description = [previous.api_description, ...corrections].join(' ')
    return { ...previous, api_description, ...source }
  }
  const [first = ''] = urls
  return {
    api_name: name,
    api_description: notes || `Use it for all that is in ${name}.`,
    api_base_url: URL.canParse(first) ? new URL(first).origin : '',
    api_auth: 'bearer',
    api_auth_param: null,
    api_auth_help: `Settings of ${name}, under "API"`,
    api_spec: {
      openapi: '3.1.0',
      info: { title: name, version: '1' },
      paths: {
        '/items': {
          get: operation('listItems', 'List all items', 'read'),
          post: operation('addItem', 'Add an item', 'write'),
        },
      },
    },
    ...source,
  }
}
const operation = (operationId: string, summary: string, effect: 'read' | 'write') => ({
  operationId,
  summary,
  'x-velmo-effect': effect,
  'x-velmo-enabled': true,
})
