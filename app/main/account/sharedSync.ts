import { asOf, type ChangeCount } from '../../shared/asOf'

type Dependencies<Given extends unknown[], Result> = {
  syncOnce: (...given: Given) => Promise<Result>
  signInsAndOuts: Pick<ChangeCount, 'read'>
}

/** Syncs of which one at a time is out. */
export const createSharedSync = <Given extends unknown[], Result>({
  syncOnce,
  signInsAndOuts,
}: Dependencies<Given, Result>) => {
  let latest: { result: Promise<Result>; isSameAccount: () => boolean } | null = null

  /** Whoever asks while one is out gets its result, unless somebody has signed in or out since it began. */
  const sync = (...given: Given) => {
    if (latest?.isSameAccount()) return latest.result
    const result = syncOnce(...given).finally(() => {
      if (latest?.result === result) latest = null
    })
    latest = { result, isSameAccount: asOf(signInsAndOuts.read) }
    return result
  }
  /** For whoever looks for what has just been saved: one that is out already may know nothing of it. */
  const syncAnew = async (...given: Given) => {
    if (latest?.isSameAccount()) await latest.result.catch(() => {})
    return sync(...given)
  }
  return { sync, syncAnew }
}
