/** Operations with the same key run one after another, in the order asked for. A failed one stops no other. */
export const createQueues = () => {
  const latest = new Map<string, Promise<unknown>>()

  return <Result>(key: string, operation: () => Promise<Result>): Promise<Result> => {
    const start = () => operation()
    const result = latest.get(key)?.then(start, start) ?? start()
    latest.set(key, result)
    const leave = () => {
      if (latest.get(key) === result) latest.delete(key)
    }
    result.then(leave, leave)
    return result
  }
}
