import { parseAddress, withoutEndSlashes } from '../../../../shared/address'
import { lookUp } from '../../../../shared/lookUp'
import type { ApiOperation } from '../../connection/operations/apiOperations'
import { joinedList } from './argumentPairs'
import { valueText } from './valueText'

/** Where an operation is called, with the arguments of its path. Whatever they are, it lies below the base address. */
export const requestUrl = (
  baseUrl: string,
  { path, parameters }: Pick<ApiOperation, 'path' | 'parameters'>,
  args: Record<string, unknown>,
): { url: URL } | { error: string } => {
  const values = new Map<string, string>()
  for (const { name } of parameters.filter((parameter) => parameter.in === 'path')) {
    const given = lookUp(args, name) ?? ''
    const value = joinedList(given, { style: 'simple' }) ?? valueText(given)
    if (value === '') return { error: `the path needs ${name}` }
    // Such a step changes where a path leads, encoded or not. Many servers also read an encoded slash as one.
    if (value.split(/[/\\]/).some((step) => step === '.' || step === '..')) {
      return { error: `${name} cannot be "${value}"` }
    }
    values.set(name, encodeURIComponent(value.toWellFormed()))
  }
  const filled = path.replace(/\{([^{}]*)\}/g, (place, name) => values.get(name) ?? place)
  if (/\{[^{}]*\}/.test(filled)) {
    return { error: 'the path has a parameter the definition does not list' }
  }
  const base = parseAddress(baseUrl)
  if (!base) return { error: "the API's address is not valid" }
  const basePath = withoutEndSlashes(base.pathname)
  const address = base.origin + basePath + filled
  const url = URL.canParse(address) ? new URL(address) : null
  return url?.origin === base.origin && `${url.pathname}/`.startsWith(`${basePath}/`)
    ? { url }
    : { error: "that path leaves the API's address" }
}
