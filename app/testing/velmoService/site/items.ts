import type { Json } from '../../modelService/request'
import { refuse } from '../http'
import { type Item, nameOf } from '../items'
import { withChoices } from '../operations'
import type { ServiceStores } from '../serviceStores'
import { actionButton, form, redirect, submit } from './forms'
import { html } from './html'
import { fieldsOf, readChoices, SECTIONS, type Section } from './itemForms'
import type { View } from './page'
import { projectPath } from './projectView'
import type { SiteRoutes, Visit, Visitor } from './routes'

type Dependencies = Pick<ServiceStores, 'projects' | 'items'>

/** The forms of what a project holds, and of what is new in it. */
export const itemPages = ({ projects, items }: Dependencies): SiteRoutes => {
  const routesOf = (section: Section): SiteRoutes => {
    const { kind, folder, isConnection } = section

    const find = ({ account, ids: [projectId, id] }: Visit & Visitor) => {
      const project = projects.findEditable(account, projectId)
      if (!isConnection && id === 'new') return { project }
      const item = items.list(project, kind).find((item) => item.id === id)
      return { project, item: item ?? refuse(404, `${kind}_not_found`) }
    }
    const view = (path: string, definition: Json, item?: Item): View => ({
      title: item ? nameOf(item) : `A new ${kind}`,
      body: html`${form('Save', fieldsOf(section, definition))}
${item && actionButton('Delete', `${path}/${folder}/${item.id}/delete`)}`,
    })
    return {
      [`GET /projects/*/${folder}/*`]: (visit) => {
        const { project, item } = find(visit)
        return view(projectPath(project), item?.fields ?? {}, item)
      },
      [`POST /projects/*/${folder}/*`]: (visit) => {
        const { project, item } = find(visit)
        const typed = { ...item?.fields, ...visit.fields }
        const definition = withChoices(typed, readChoices(typed, visit.fields))
        return submit(
          () => {
            items.save(kind, project, definition, item)
            return redirect(projectPath(project))
          },
          () => view(projectPath(project), definition, item),
        )
      },
      [`POST /projects/*/${folder}/*/delete`]: (visit) => {
        const { project, item } = find(visit)
        if (item) items.remove(item)
        return redirect(projectPath(project))
      },
    }
  }
  return Object.fromEntries(SECTIONS.flatMap((section) => Object.entries(routesOf(section))))
}
