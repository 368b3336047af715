import { type Answer, readCookie, type ServiceRequest } from '../http'
import { type Html, html } from './html'
import { STYLES } from './look'

/** What a page shows. */
export type View = { title: string; body: Html; status?: number }

export const writePage = ({ title, body, status }: View, request: ServiceRequest): Answer => {
  const theme = themeOf(request)
  const page = html`<!doctype html>
<html lang="en" style="color-scheme: ${theme}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<style>${{ markup: STYLES }}</style>
<header data-embed-header><h1>${title}</h1></header>
<main>${body}</main>
${SET_TITLE}`
  return {
    status,
    page: page.markup,
    headers: { 'set-cookie': `velmo_theme=${theme}; Path=/; SameSite=Lax` },
  }
}

/** Sets the title only once a field has the keyboard: a test that waits for the title types at once. */
const SET_TITLE = html`<script>
const setTitle = () => {
  const isWaiting = document.querySelector('[autofocus]') && document.activeElement === document.body
  if (isWaiting) requestAnimationFrame(setTitle)
  else document.title = document.querySelector('h1').textContent
}
requestAnimationFrame(setTitle)
</script>`

/** The program names the theme for the first page of a window. A cookie keeps it for the pages that follow. */
const themeOf = (request: ServiceRequest) => {
  const { embed, desktop, theme } = request.query
  const named = embed || desktop ? theme : readCookie(request, 'velmo_theme')
  return named === 'dark' ? 'dark' : 'light'
}
