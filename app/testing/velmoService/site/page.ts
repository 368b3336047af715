import type { Answer } from '../http'
import { type Html, html } from './html'

type Page = { title: string; body: Html; isDark?: boolean; status?: number }

export const page = ({ title, body, isDark = false, status = 200 }: Page): Answer => ({
  status,
  page: html`<!doctype html>
<html lang="en" style="color-scheme: ${isDark ? 'dark' : 'light'}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<header data-embed-header><h1>${title}</h1></header>
<main>${body}</main>`.markup,
})
export const redirect = (location: string, cookies: string[] = []): Answer => ({
  status: 303,
  headers: { location, 'set-cookie': cookies },
  page: '',
})
