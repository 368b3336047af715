import type { RequestListener } from 'node:http'
import type { SiteWindowOptions } from '../../main/platform/siteWindows'
import { startServer } from './startServer'

export const HTML = { 'content-type': 'text/html; charset=utf-8' }

/** A web site on this computer, with a page or any other answer for each path. */
export const startSite = async (answers: Record<string, string | RequestListener>) => {
  const { port, address, end } = await startServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://site')
    const answer = answers[pathname]
    if (typeof answer === 'function') return answer(request, response)
    response.writeHead(answer === undefined ? 404 : 200, HTML).end(answer)
  })
  /** The same pages at an address that counts as another site. */
  const otherAddress = `http://localhost:${port}`
  return { address, otherAddress, end }
}

export const siteWindow = (title: string, partition: string): SiteWindowOptions => ({
  title,
  width: 500,
  height: 400,
  modal: false,
  autoHideMenuBar: true,
  minimizable: false,
  maximizable: false,
  webPreferences: { partition, contextIsolation: true, sandbox: true, nodeIntegration: false },
})
