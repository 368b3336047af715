import { withResolvers } from '../withResolvers'
import type { Answer, ServiceRequest } from './http'
import { matchRoute } from './routes'

/**
 * - `late`: the answer comes once the disturbance is ended, and never when it is not
 * - `cutOff`: the connection breaks in the middle of the answer
 * - `givenUp`: what stands before the service has waited for too long, and answers in its place
 * - `redirect`: to another origin, where nobody should follow
 * - `webPage`: with status 200, such as the first page of a hotel's Wi-Fi
 * - any other answer, such as `{ status: 503 }`
 *
 * The service does what it is asked when its answer is late, cut off or given up. Otherwise it never hears of the request.
 */
export type Disturbance = 'late' | 'cutOff' | 'givenUp' | 'redirect' | 'webPage' | Answer

type Dependencies = {
  /** An address of another origin, for `redirect`. */
  elsewhere: string
}

export const createDisturbances = ({ elsewhere }: Dependencies) => {
  const active = new Set<ReturnType<typeof createOne>>()

  /** Disturbs the next answers to a request such as "GET /api/tasks/*". Answers how to end it. */
  const disturb = (route: string, disturbance: Disturbance, times = 1) => {
    const one = createOne(route, disturbance, times)
    active.add(one)
    return () => {
      active.delete(one)
      one.end()
    }
  }
  /** What happens to the answer to a request. */
  const take = (request: ServiceRequest) => {
    const one = [...active].find(({ route }) => matchRoute(route, request))
    if (!one) return {}
    one.times -= 1
    if (one.times <= 0) active.delete(one)
    const { disturbance, hasEnded } = one
    if (disturbance === 'late') return { waitFor: hasEnded }
    if (disturbance === 'cutOff') return { isCutOff: true }
    if (disturbance === 'givenUp') return { isGivenUp: true }
    if (disturbance === 'webPage') return { instead: { page: '<h1>Welcome to our Wi-Fi</h1>' } }
    if (disturbance !== 'redirect') return { instead: disturbance }
    return { instead: { status: 307, headers: { location: elsewhere + request.path } } }
  }
  return { disturb, take }
}

const createOne = (route: string, disturbance: Disturbance, times: number) => {
  const { promise: hasEnded, resolve: end } = withResolvers()
  return { route, disturbance, times, end, hasEnded }
}
