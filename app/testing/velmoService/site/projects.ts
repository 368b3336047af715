import { z } from 'zod'
import { check } from '../check'
import { accessTo } from '../projects'
import type { ServiceStores } from '../serviceStores'
import { form, redirect, submit } from './forms'
import { html } from './html'
import type { View } from './page'
import { projectNameField, projectPath, projectView } from './projectView'
import type { SiteRoutes, Visit } from './routes'

const NameSchema = z.object({ project_name: z.string().trim().min(1).max(200) })
const ShareSchema = z.object({
  email: z.string().trim().toLowerCase().includes('@'),
  role: z.enum(['VIEW', 'EDIT']),
})

export const projectPages = ({
  projects,
  items,
}: Pick<ServiceStores, 'projects' | 'items'>): SiteRoutes => {
  const newView = ({ fields }: Visit): View => ({
    title: 'New project',
    body: form('Create', [projectNameField(fields.project_name)]),
  })
  return {
    'GET /projects': ({ account }) => ({
      title: 'Projects',
      body: html`<ul>${projects.list(account).map(
        (project) => html`<li><a href="${projectPath(project)}">${project.project_name}</a>
<span class="muted">${accessTo(project, account)}</span></li>`,
      )}</ul>
<p><a href="/projects/new">New project</a></p>`,
    }),
    'GET /projects/new': newView,
    'POST /projects/new': (visit) =>
      submit(
        () => {
          const { project_name } = check(NameSchema, visit.fields)
          return redirect(projectPath(projects.create(visit.account, project_name)))
        },
        () => newView(visit),
      ),
    'GET /projects/*': ({ account, ids: [id] }) =>
      projectView({ project: projects.findReadable(account, id), account, items }),
    'POST /projects/*': ({ account, ids: [id], fields }) => {
      const project = projects.findEditable(account, id)
      return submit(
        () => {
          Object.assign(project, check(NameSchema, fields))
          return redirect(projectPath(project))
        },
        () => projectView({ project, account, items, name: fields.project_name }),
      )
    },
    'POST /projects/*/share': ({ account, ids: [id], fields }) => {
      const project = projects.findEditable(account, id)
      const { email, role } = check(ShareSchema, fields)
      project.roles[email] = role
      return redirect(projectPath(project))
    },
    'POST /projects/*/block': ({ account, ids: [id] }) => {
      const project = projects.findReadable(account, id)
      const others = project.blockedBy.filter((email) => email !== account.email)
      const wasBlocked = others.length < project.blockedBy.length
      project.blockedBy = wasBlocked ? others : [...others, account.email]
      return redirect(projectPath(project))
    },
    'POST /projects/*/delete': ({ account, ids: [id] }) => {
      projects.remove(projects.findEditable(account, id))
      return redirect('/projects')
    },
  }
}
