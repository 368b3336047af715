import { type DocumentedOperation, LOOKS } from './documentedOperations'

/** How an API is sent its key. */
type KeyPlace = { auth: string; authParam: string | null }
type Called = Pick<DocumentedOperation, 'method' | 'path' | 'parameters' | 'body'>

/** Why a service would refuse each call of an operation, whatever it is given. Null where nothing stands in the way. */
export const whyNotCallable = (
  { method, path, parameters, body }: Called,
  { auth, authParam }: KeyPlace,
) => {
  if (!path.startsWith('/')) return 'its path does not begin with "/"'
  const namesIn = (place: string) =>
    parameters.filter((parameter) => parameter.in === place).map(({ name }) => name)
  const known = new Set(namesIn('path'))
  const [unknown] = placeholdersIn(path).filter((name) => !known.has(name))
  if (unknown !== undefined) return `its definition leaves out what "${unknown}" is`

  const keyHeader = auth === 'header' ? authParam?.toLowerCase() : 'authorization'
  const isKeySent = auth === 'bearer' || auth === 'header'
  const missing = parameters.find(({ name, in: place, required }) => {
    if (BODY_PLACES.includes(place)) return true
    if (required !== true) return false
    const isLogin = place === 'header' && name.toLowerCase() === 'authorization'
    return isLogin ? !isKeySent || keyHeader !== 'authorization' : !SENT_IN.includes(place)
  })
  if (missing) return `it needs "${missing.name}", which cannot be sent`

  const hasBody = !LOOKS.includes(method)
  return !hasBody && (auth === 'body' || body?.required === true)
    ? `a ${method} request cannot have the body that it needs`
    : null
}

/** Cookies are not sent. */
const SENT_IN: unknown[] = ['path', 'query', 'header']
/** Here the body was described before OpenAPI 3. A call without it could do something else than was asked for. */
const BODY_PLACES: unknown[] = ['body', 'formData']

const placeholdersIn = (path: string) =>
  Array.from(path.matchAll(/\{([^{}]*)\}/g), ([, name = '']) => name)
