type Operation = (...given: unknown[]) => unknown
type Call = { name: string; operation: Operation; given: unknown[] }

/** The same part, but each call of its operations is handed to `make`, which carries it out or not. */
export const aroundCalls = <Part extends object>(part: Part, make: (call: Call) => unknown) => {
  const members = Object.entries(part).map(([name, operation]) => {
    if (typeof operation !== 'function') return [name, operation]
    return [name, (...given: unknown[]) => make({ name, operation, given })]
  })
  return Object.fromEntries(members) as Part
}
