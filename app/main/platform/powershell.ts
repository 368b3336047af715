/** PowerShell refuses quotes that come on its command line, so every script with one goes encoded. */
export const powershellArgs = (script: string) => [
  '-NoProfile',
  '-EncodedCommand',
  encodeScript(script),
]
export const encodeScript = (script: string) => Buffer.from(script, 'utf16le').toString('base64')

/** PowerShell takes five characters for a single quote, and each is written twice inside a text. */
export const powershellText = (text: string) => `'${text.replace(/['‘’‚‛]/g, '$&$&')}'`
