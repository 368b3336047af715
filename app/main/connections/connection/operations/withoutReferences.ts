import { isNestedTooDeeply, MAX_LEVELS } from '../../../../shared/isNestedTooDeeply'
import { asRecord, isRecord } from '../../../../shared/isRecord'
import { followReference } from '../../../../shared/references'

/**
 * What real operations refer to is shorter, or more than a model reads. But a few schemas that refer to each other can
 * stand for thousands of millions of others.
 */
const MAX_CHARS = 300_000

type Reference = {
  /** Where the part is put that the reference leads to. What is there already takes precedence over that part. */
  place: Record<string, unknown>
  target: unknown
  /** The parts that the reference lies in. */
  within: unknown[]
  level: number
}

/**
 * Schemas with what they refer to in the place of each reference. That is done from the outside in: where there is too
 * much, the innermost references stay open, as does one to a schema that holds itself.
 */
export const withoutReferences = <Schemas extends object[]>(
  document: unknown,
  schemas: Schemas,
): Schemas | [] => {
  if (isNestedTooDeeply(schemas)) return []
  const references: Reference[] = []
  let chars = 0

  const copy = (value: unknown, within: unknown[], level: number): unknown => {
    if (level > MAX_LEVELS) return {}
    chars += typeof value === 'string' ? value.length : 1
    if (Array.isArray(value)) return value.map((item) => copy(item, within, level + 1))
    if (!isRecord(value)) return value
    const members = Object.entries(value).map(([name, member]) => {
      chars += name.length
      return [name, copy(member, within, level + 1)]
    })
    const copied: Record<string, unknown> = Object.fromEntries(members)
    if (typeof value.$ref !== 'string') return copied
    delete copied.$ref
    const target = followReference(document, value)
    if (isRecord(target) && !within.includes(target)) {
      references.push({ place: copied, target, within: [...within, target], level })
    }
    return copied
  }

  const whole = copy(schemas, [], 0) as Schemas
  chars = 0
  // What is put in may hold further references, which join the end of the list.
  for (const { place, target, within, level } of references) {
    if (chars > MAX_CHARS) break
    Object.assign(place, { ...asRecord(copy(target, within, level)), ...place })
  }
  return whole
}
