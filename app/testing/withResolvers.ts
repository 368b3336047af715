/** A promise that a test keeps when the moment has come, like `Promise.withResolvers` of later Node versions. */
export const withResolvers = <Value = void>() => {
  let resolve!: (value: Value) => void
  const promise = new Promise<Value>((keep) => {
    resolve = keep
  })
  return { promise, resolve }
}
