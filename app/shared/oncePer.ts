/** Works something out once for each record, which nobody changes. */
export const oncePer = <Subject extends object, Result>(workOut: (subject: Subject) => Result) => {
  const known = new WeakMap<Subject, { result: Result }>()
  return (subject: Subject): Result => {
    const found = known.get(subject) ?? { result: workOut(subject) }
    known.set(subject, found)
    return found.result
  }
}
