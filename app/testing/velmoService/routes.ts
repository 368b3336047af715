import type { ServiceRequest } from './http'

/** Handlers by their requests, such as "GET /api/tasks/*". The first one that fits answers. */
export type Routes<Handler> = Record<string, Handler>

type Named = Pick<ServiceRequest, 'method' | 'path'>

export const findRoute = <Handler>(routes: Routes<Handler>, request: Named) => {
  for (const [route, handler] of Object.entries(routes)) {
    const ids = matchRoute(route, request)
    if (ids) return { handler, ids }
  }
}

/** What stands in the place of each "*", or null when the request is for something else. */
export const matchRoute = (route: string, { method, path }: Named) => {
  const wanted = route.split(/[ /]/)
  const parts = [method, ...path.split('/')]
  const fits = wanted.every((part, at) => (part === '*' ? parts[at] : part === parts[at]))
  if (!fits || wanted.length !== parts.length) return null
  return parts.filter((_, at) => wanted[at] === '*').map(decodeURIComponent)
}
