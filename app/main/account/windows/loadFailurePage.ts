import { escapeHtml } from '../../../shared/escapeHtml'
import { UNTRUSTED } from '../../platform/netError'
import { LOCAL_SITE } from '../../state/settings/settings'
import { SETTINGS_KEYS } from '../localService'

type LoadFailure = {
  url: string
  description: string
  /** Whether the address is the one where successful payments end. */
  paid: boolean
  dark: boolean
}

const PAID = {
  heading: 'Payment received',
  body: 'Your card was charged and the credits are on their way to your balance. Only the confirmation page failed to open, so you can close this window.',
}
const PLAIN = {
  heading: "This page didn't load",
  body: 'VelmoLink could not reach the address below. Check your internet connection, then try again.',
}
/** A program that runs from its sources expects the service on the same computer. */
const NO_LOCAL_SERVICE = {
  ...PLAIN,
  body: `No VelmoLink service runs on this computer. Start one with "npm run service" in another terminal and try again, or close this window and press ${SETTINGS_KEYS} to use your own key for a model provider.`,
}
const NOT_TRUSTED = { ...PLAIN, body: UNTRUSTED }

const failureFor = (url: string, description: string) => {
  if (description.startsWith('ERR_CERT_')) return NOT_TRUSTED
  const isServiceMissing = url.startsWith(LOCAL_SITE) && description === 'ERR_CONNECTION_REFUSED'
  return isServiceMissing ? NO_LOCAL_SERVICE : PLAIN
}

const LIGHT = {
  ground: '#fbf7ef',
  card: '#ffffff',
  text: '#202523',
  secondary: '#596764',
  paid: '#55836a',
  plain: '#b3452c',
}
const DARK = {
  ground: '#202523',
  card: '#2e3432',
  text: '#f4e7cf',
  secondary: 'rgba(244,231,207,0.6)',
  paid: '#9dc4b1',
  plain: '#e09a86',
}

/** The page in place of one that did not load. It has to do without the network and the program's own files. */
export const loadFailureHtml = ({ url, description, paid, dark }: LoadFailure) => {
  const { heading, body } = paid ? PAID : failureFor(url, description)
  const colours = dark ? DARK : LIGHT
  const address = escapeHtml(url)
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>${heading}</title>
<style>
  body {
    min-height: 100vh; margin: 0; padding: 24px; box-sizing: border-box;
    display: grid; place-items: center;
    background: ${colours.ground}; color: ${colours.text}; font: 15px/1.5 system-ui, sans-serif;
  }
  main { max-width: 460px; padding: 28px; border-radius: 14px; background: ${colours.card}; }
  h1 { display: flex; align-items: center; gap: 10px; margin: 0; font-size: 19px; }
  h1::before {
    content: ""; flex: none; width: 10px; height: 10px; border-radius: 50%;
    background: ${paid ? colours.paid : colours.plain};
  }
  p { margin: 12px 0 16px; }
  code {
    display: block; padding: 10px 12px; border-radius: 8px; overflow-wrap: anywhere;
    background: ${colours.ground}; color: ${colours.secondary}; font-size: 13px;
  }
  a {
    display: inline-block; margin-top: 20px; padding: 8px 18px; border-radius: 8px;
    background: #c2622d; color: #fff; font-weight: 600; text-decoration: none;
  }
  a:focus-visible { outline: 2px solid ${colours.text}; outline-offset: 2px; }
</style>
<main>
  <h1>${heading}</h1>
  <p>${body}</p>
  <code>${address}${description && ` - ${escapeHtml(description)}`}</code>
  ${paid ? '' : `<a href="${address}">Try again</a>`}
</main>
</html>`
}
