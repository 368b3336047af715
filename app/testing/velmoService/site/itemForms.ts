import { isEnabled } from '../../../shared/definitions'
import type { Json } from '../../modelService/request'
import type { ItemKind } from '../items'
import { operationsIn, summarizeOperation } from '../operations'
import { field } from './forms'
import { type Html, html } from './html'

/** What projects hold of one kind. The site has the forms for it in `folder`. */
export type Section = {
  kind: ItemKind
  title: string
  folder: string
  /** A connection is added in a chat, and its form says what Velmo may do with it. */
  isConnection: boolean
  /** Names follow that of the kind, as in `task_name`. */
  texts: { label: string; name: string; type?: 'url' | 'long' }[]
}

const NAME = { label: 'Name', name: 'name' }
const WHEN_TO_USE = {
  label: 'When Velmo should use it',
  name: 'description',
  type: 'long',
} as const

export const SECTIONS: Section[] = [
  {
    kind: 'task',
    title: 'Tasks',
    folder: 'tasks',
    isConnection: false,
    texts: [NAME, { label: 'What Velmo should do', name: 'instructions', type: 'long' }],
  },
  {
    kind: 'skill',
    title: 'Skills',
    folder: 'skills',
    isConnection: false,
    texts: [NAME, WHEN_TO_USE, { label: 'How it is done', name: 'workflow', type: 'long' }],
  },
  {
    kind: 'api',
    title: 'APIs',
    folder: 'apis',
    isConnection: true,
    texts: [NAME, WHEN_TO_USE, { label: 'Address', name: 'base_url', type: 'url' }],
  },
  {
    kind: 'mcp_server',
    title: 'MCP servers',
    folder: 'mcp_servers',
    isConnection: true,
    texts: [NAME, WHEN_TO_USE, { label: 'Address', name: 'url', type: 'url' }],
  },
]

/** The fields of the form for an item. */
export const fieldsOf = ({ kind, isConnection, texts }: Section, item: Json) => {
  const fields = texts.map((text, at) => {
    const name = `${kind}_${text.name}`
    return field({ ...text, name, value: item[name], hasFocus: !isConnection && at === 0 })
  })
  return isConnection ? [...fields, choicesFor(item)] : fields
}

const choicesFor = (connection: Json) =>
  html`<fieldset><legend>What Velmo may do</legend>${operationsIn(connection).map(choice)}</fieldset>`
const choice = (operation: Json): Html => {
  const { id, summary, effect } = summarizeOperation(operation)
  return html`<label class="tick">
<input type="checkbox" name="allow ${id}"${isEnabled(operation) && html` checked`}> ${summary || id}
<select name="effect ${id}" aria-label="What ${summary || id} does">
<option value="read">Only reads</option>
<option value="write"${effect === 'write' && html` selected`}>Changes things</option>
</select></label>`
}

/** What the form allows, by the operations' names. A box without a tick sends nothing. */
export const readChoices = (definition: Json, fields: Record<string, string>) =>
  Object.fromEntries(
    operationsIn(definition).map((operation) => {
      const { id } = summarizeOperation(operation)
      return [id, { enabled: fields[`allow ${id}`] === 'on', effect: fields[`effect ${id}`] }]
    }),
  )
