import { isEnabled } from '../../../shared/definitions'
import type { Json } from '../../modelService/request'
import type { ItemKind } from '../items'
import { operationsIn, summarizeOperation } from '../operations'
import { field } from './forms'
import { type Html, html } from './html'

/** The items that the site has forms for, by their folders. */
export const ITEM_FORMS = {
  tasks: {
    kind: 'task',
    fields: (task: Json) => [
      field({ label: 'Name', name: 'task_name', value: task.task_name, hasFocus: true }),
      field({
        label: 'What Velmo should do',
        name: 'task_instructions',
        value: task.task_instructions,
        type: 'long',
      }),
    ],
  },
  skills: {
    kind: 'skill',
    fields: (skill: Json) => [
      field({ label: 'Name', name: 'skill_name', value: skill.skill_name, hasFocus: true }),
      field({
        label: 'When Velmo should use it',
        name: 'skill_description',
        value: skill.skill_description,
        type: 'long',
      }),
      field({
        label: 'How it is done',
        name: 'skill_workflow',
        value: skill.skill_workflow,
        type: 'long',
      }),
    ],
  },
  apis: { kind: 'api', fields: (api: Json) => connectionFields('api', 'base_url', api) },
  mcp_servers: {
    kind: 'mcp_server',
    fields: (server: Json) => connectionFields('mcp_server', 'url', server),
  },
} as const

/** Connections are added in a chat. */
export const isAddedOnSite = (kind: ItemKind) => kind === 'task' || kind === 'skill'

const connectionFields = (kind: string, address: string, fields: Json) => {
  const own = (label: string, name: string, type?: 'url' | 'long') =>
    field({ label, name: `${kind}_${name}`, value: fields[`${kind}_${name}`], type })
  return [
    own('Name', 'name'),
    own('When Velmo should use it', 'description', 'long'),
    own('Address', address, 'url'),
    html`<fieldset><legend>What Velmo may do</legend>${operationsIn(fields).map(choice)}</fieldset>`,
  ]
}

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
