/** A login, or the key or sign-in of a connection, as the rest of the program knows it: without its value. */
export type Credential = {
  id: string
  /** A connection has its key, or what its sign-in left in place of one. */
  kind: 'login' | 'apiKey' | 'oauth'
  name: string
  /** The user signs in here with a login. This is only a hint, and allows nothing. */
  site: string
  username: string
  /** The windows that a login may be typed into. */
  pins: Pin[]
  /** The connection that a key or sign-in belongs to, and the only hosts that it is sent to. */
  connector?: { ref: string; label: string; hosts: string[] }
  /** The time of the last save, in milliseconds. */
  at: number
}

/** All that the user has saved, as the settings show it. */
export type CredentialsView = {
  /** False where the system encrypts nothing, so that nothing can be saved. */
  available: boolean
  entries: Credential[]
  /** How many entries other accounts have on this computer. */
  hidden: number
}

/** A window by its application and title. Without a title it is every window of the application. */
export type Pin = { app: string; title: string }

/** What is left out of an edit stays as it is. So does the secret when it is empty, since the form never shows it. */
export type LoginDraft = {
  id?: string | null
  name: string
  site?: string | null
  username?: string | null
  secret?: string | null
}
