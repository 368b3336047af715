import { asOf, type ChangeCount } from '../../shared/asOf'

type Dependencies<Given extends unknown[], Result> = {
  syncOnce: (...given: Given) => Promise<Result>
  signInsAndOuts: Pick<ChangeCount, 'read'>
}

/** Runs one sync at a time. */
export const createSharedSync = <Given extends unknown[], Result>({
  syncOnce,
  signInsAndOuts,
}: Dependencies<Given, Result>) => {
  let latest: { result: Promise<Result>; isSameAccount: () => boolean } | null = null

  /** Whoever asks during a sync gets its result, unless somebody has signed in or out since it began. */
  const sync = (...given: Given) => {
    if (latest?.isSameAccount()) return latest.result
    const result = syncOnce(...given).finally(() => {
      if (latest?.result === result) latest = null
    })
    latest = { result, isSameAccount: asOf(signInsAndOuts.read) }
    return result
  }
  /** Begins another sync after the present one, which may know nothing of what has just been saved. */
  const syncAnew = async (...given: Given) => {
    if (latest?.isSameAccount()) await latest.result.catch(() => {})
    return sync(...given)
  }
  return { sync, syncAnew }
}
