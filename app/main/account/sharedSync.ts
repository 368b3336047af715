import { asOf, type ChangeCount } from '../../shared/asOf'

type Dependencies<Given extends unknown[], Result> = {
  sync: (...given: Given) => Promise<Result>
  signInsAndOuts: Pick<ChangeCount, 'read'>
}

/** Whoever asks for a sync while one is out gets its result, unless somebody has signed in or out since it began. */
export const createSharedSync = <Given extends unknown[], Result>({
  sync,
  signInsAndOuts,
}: Dependencies<Given, Result>) => {
  let latest: { result: Promise<Result>; isSameAccount: () => boolean } | null = null

  return (...given: Given) => {
    if (latest?.isSameAccount()) return latest.result
    const result = sync(...given).finally(() => {
      if (latest?.result === result) latest = null
    })
    latest = { result, isSameAccount: asOf(signInsAndOuts.read) }
    return result
  }
}
