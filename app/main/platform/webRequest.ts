import { untilAborted } from './untilAborted'

type HeaderTexts = Record<string, string>
type WebRequest = Omit<RequestInit, 'redirect'> & {
  headers: HeaderTexts
  /** From the start to the end of the answer. */
  timeoutMs: number
}

/**
 * Sends a request and reads its answer. Nothing else in the main process does, and `isSendable` is asked first.
 * No redirect is followed: it would take the key and all that is sent to another host.
 */
export const exchange = async (
  url: string,
  { timeoutMs, signal: stopSignal, ...request }: WebRequest,
) => {
  const timeout = AbortSignal.timeout(timeoutMs)
  const signal = AbortSignal.any(stopSignal ? [timeout, stopSignal] : [timeout])
  const end = new AbortController()
  try {
    const res = await fetch(url, { ...request, signal, redirect: 'manual' })
    // The read can stay pending when the signal fires while the last compressed bytes are decoded.
    const text = await Promise.race([res.text(), untilAborted(signal, end.signal)])
    return { res, text }
  } catch (error) {
    // Also keeps `timeout` in memory: Node drops one that only a combined signal knows, and it never fires.
    throw timeout.aborted ? timeout.reason : error
  } finally {
    // Else the race would listen on, and keep the answer in memory, until the next Stop.
    end.abort()
  }
}

/** Whether `fetch` takes them. The error that it gives otherwise quotes the key, and would be logged. */
export const isSendable = (url: string, headers: HeaderTexts) => {
  try {
    return Boolean(new Request(url, { headers }))
  } catch {
    return false
  }
}
