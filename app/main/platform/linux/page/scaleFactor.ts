import type { DevToolsSession } from '../chromium/devTools'

/** Reads how many pixels of the screen each of a page's takes. */
export const readScaleFactor = async (session: Pick<DevToolsSession, 'ask'>): Promise<number> => {
  const { result } = await session.ask('Runtime.evaluate', { expression: 'devicePixelRatio' })
  return result.value
}
