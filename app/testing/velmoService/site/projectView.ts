import type { Account } from '../accounts'
import { type Item, type Items, nameOf } from '../items'
import { mayEdit, type Project } from '../projects'
import { actionButton, field, form } from './forms'
import { type Html, html } from './html'
import { SECTIONS } from './itemForms'
import type { View } from './page'

export const projectPath = ({ project_id }: Pick<Project, 'project_id'>) =>
  `/projects/${encodeURIComponent(project_id)}`

export const projectNameField = (value?: string) =>
  field({ label: 'Name', name: 'project_name', value, hasFocus: true })

type Shown = { project: Project; account: Account; items: Items; name?: string }

/** A project with all that is in it. */
export const projectView = ({ project, account, items, name }: Shown): View => {
  const path = projectPath(project)
  const isEditable = mayEdit(project, account)
  const isBlocked = project.blockedBy.includes(account.email)

  const row = (item: Item, folder: string) => {
    const name = nameOf(item)
    const link = html`<a href="${path}/${folder}/${item.id}">${name}</a>`
    const review = items.reviewOf(item) ?? 'in review'
    return html`<li>${isEditable ? link : name} <span class="muted">${review}</span></li>`
  }
  const sections = SECTIONS.map(({ kind, title, folder, isConnection }) => {
    const rows = items.list(project, kind).map((item) => row(item, folder))
    return html`<h2>${title}</h2>${list(rows)}
${!isConnection && isEditable && html`<p><a href="${path}/${folder}/new">New ${kind}</a></p>`}`
  })
  return {
    title: project.project_name,
    body: html`${isEditable && form('Save', [projectNameField(name ?? project.project_name)])}
${sections}
${isEditable && sharing(path, Object.keys(project.roles))}
${actionButton(isBlocked ? 'Unblock' : 'Block', `${path}/block`)}
${isEditable && actionButton('Delete the project', `${path}/delete`)}`,
  }
}

const list = (rows: Html[]) =>
  html`<ul>${rows.length ? rows : html`<li class="muted">None</li>`}</ul>`

const sharing = (path: string, emails: string[]) => html`<h2>Shared with</h2>
${list(emails.map((email) => html`<li>${email}</li>`))}
<form method="post" action="${path}/share">
${field({ label: 'E-mail', name: 'email', type: 'email', value: '' })}
<label>May <select name="role">
<option value="VIEW">use it</option>
<option value="EDIT">change what is in it</option>
</select></label>
<button>Share</button>
</form>`
