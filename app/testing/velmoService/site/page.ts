import { type Answer, type ReceivedRequest, readCookie } from '../http'
import { type Html, html } from './html'
import { STYLES } from './look'

/** What a page shows. */
export type View = { title: string; body: Html; status?: number }

export const writePage = ({ title, body, status }: View, request: ReceivedRequest): Answer => {
  const theme = themeOf(request)
  const page = html`<!doctype html>
<html lang="en" style="color-scheme: ${theme}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>${{ markup: STYLES }}</style>
<header data-embed-header><h1>${title}</h1></header>
<main>${body}</main>`
  return {
    status,
    page: page.markup,
    headers: { 'set-cookie': `velmo_theme=${theme}; Path=/; SameSite=Lax` },
  }
}

/** The program names it for the first page of a window. The cookie is for those that follow. */
const themeOf = (request: ReceivedRequest) => {
  const { embed, desktop, theme } = request.query
  const named = embed || desktop ? theme : readCookie(request, 'velmo_theme')
  return named === 'dark' ? 'dark' : 'light'
}
