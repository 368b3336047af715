import { isRecord } from './isRecord'

/** A value as it came, with each text in it changed, names of members included. */
export const changeTexts = <Value>(value: Value, change: (text: string) => string): Value => {
  const changed = (part: unknown): unknown => {
    if (typeof part === 'string') return change(part)
    if (Array.isArray(part)) return part.map(changed)
    if (!isRecord(part)) return part
    return Object.fromEntries(
      Object.entries(part).map(([name, member]) => [change(name), changed(member)]),
    )
  }
  return changed(value) as Value
}
