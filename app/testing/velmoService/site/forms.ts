import { type Answer, wasRefused } from '../http'
import { type Html, html } from './html'
import type { View } from './page'

type Field = {
  label: string
  name: string
  value: unknown
  type?: 'text' | 'email' | 'password' | 'url' | 'long'
  hasFocus?: boolean
}
export const field = ({ label, name, value, type = 'text', hasFocus }: Field) => {
  const text = String(value ?? '')
  return type === 'long'
    ? html`<label>${label} <textarea name="${name}" required>${text}</textarea></label>`
    : html`<label>${label} <input name="${name}" type="${type}" value="${text}" required${hasFocus && html` autofocus`}></label>`
}
/** A form that is sent to the page that it is on. */
export const form = (button: string, fields: Html[]) =>
  html`<form method="post">${fields}<button class="main">${button}</button></form>`

export const actionButton = (label: string, path: string) =>
  html`<form class="bare" method="post" action="${path}"><button>${label}</button></form>`

export const redirect = (location: string, cookies: string[] = []): Answer => ({
  status: 303,
  headers: { location, 'set-cookie': cookies },
})

/** Does what a form asks for, or shows it again with the reason why not. */
export const submit = (act: () => Answer, showForm: () => View): View | Answer => {
  try {
    return act()
  } catch (error) {
    if (!wasRefused(error)) throw error
    const { title, body } = showForm()
    const alert = html`<p role="alert">${sentenceFor(error.message)}</p>`
    return { title, body: html`${alert}${body}`, status: error.status }
  }
}

export const MIN_PASSWORD_CHARS = 8

const SENTENCES: Partial<Record<string, string>> = {
  email_taken: 'There is an account with this e-mail already.',
  password_too_short: `Choose a password of at least ${MIN_PASSWORD_CHARS} characters.`,
  login_wrong: 'This e-mail and this password do not belong together.',
  code_invalid: 'That is not the code we sent you.',
  forbidden: 'Only those who may edit the project can do this.',
  task_name_taken: 'The project has a task of this name already.',
  skill_name_taken: 'The project has a skill of this name already.',
  api_no_enabled_operations: 'Tick at least one thing that Velmo may do.',
  mcp_no_enabled_tools: 'Tick at least one tool that Velmo may use.',
}
/** A code without a sentence says itself what is wrong, such as "task_name_invalid". */
export const sentenceFor = (code: string) =>
  SENTENCES[code] ?? `This did not work: ${code.replaceAll('_', ' ')}.`
