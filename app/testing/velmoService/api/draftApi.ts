import { z } from 'zod'
import { looksLikeSecret } from '../../../main/state/secretPatterns'
import { documentedOperations } from '../../../shared/documentedOperations'
import { check } from '../check'
import { refuse } from '../http'

const DraftRequest = z.object({
  name: z.string(),
  urls: z.array(z.string()).default([]),
  notes: z.string().default(''),
  corrections: z.array(z.string()).default([]),
  previous: z.looseObject({}).nullish(),
})

/** Drafts an API as a model would from its documentation. It reads only OpenAPI documents on this computer. */
export const draftApi = async (body: unknown) => {
  const { name, urls, notes, corrections, previous } = check(DraftRequest, body)
  if (looksLikeSecret(notes)) refuse(400, 'connector_notes_secret')
  if (!urls.length && !notes && !previous) refuse(400, 'draft_needs_source')
  const source = { source: 'draft', read: urls, questions: [] }
  if (previous) {
    const api_description = [previous.api_description, ...corrections].join(' ')
    return { ...previous, api_description, ...source }
  }
  const [first = ''] = urls
  const draft = {
    api_name: name,
    api_description: notes || `Use it for all that is in ${name}.`,
    api_base_url: URL.canParse(first) ? new URL(first).origin : '',
    api_auth: 'bearer',
    api_auth_param: null,
    api_auth_help: `Settings of ${name}, under "API"`,
    ...source,
  }
  if (first.startsWith('http://127.0.0.1')) return { ...draft, ...(await importedFrom(first)) }
  return {
    ...draft,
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
  }
}

/** What the API itself has published as its definition. */
const importedFrom = async (url: string) => {
  const api_spec = await (await fetch(url)).json()
  for (const { method, definition } of documentedOperations(api_spec)) {
    definition['x-velmo-effect'] = method === 'GET' ? 'read' : 'write'
    definition['x-velmo-enabled'] = true
  }
  // Many leave the address out, which is then their own.
  const api_base_url = api_spec.servers?.[0]?.url ?? new URL(url).origin
  return { api_base_url, api_spec, source: 'import' }
}
const operation = (operationId: string, summary: string, effect: 'read' | 'write') => ({
  operationId,
  summary,
  'x-velmo-effect': effect,
  'x-velmo-enabled': true,
})
