import type { Session } from '../chromium/devTools'

/** Pixels of the screen for each of a page's. */
export const readScaleFactor = async (session: Pick<Session, 'ask'>): Promise<number> => {
  const { result } = await session.ask('Runtime.evaluate', { expression: 'devicePixelRatio' })
  return result.value
}
