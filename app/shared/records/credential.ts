/** What a run or a connection signs in with, as the rest of the program knows it: without the value. */
export type Credential = {
  id: string
  /** A connection has its key, or what its sign-in left in place of one. */
  kind: 'login' | 'apiKey' | 'oauth'
  name: string
  /** Where the user signs in with a login. Only a hint: it allows nothing. */
  site: string
  username: string
  /** The windows that a login may be typed into. */
  pins: Pin[]
  /** The connection that a key or sign-in belongs to, and the only hosts that it is sent to. */
  connector?: { ref: string; label: string; hosts: string[] }
  /** When it was last saved, in milliseconds. */
  at: number
}

/** All that the user has saved, as the settings show it. */
export type CredentialsView = {
  /** Nothing can be saved where it is not: the system would not encrypt it. */
  available: boolean
  entries: Credential[]
  /** How many entries other accounts have on this computer. */
  hidden: number
}

/** A window by its application and title. Without a title it is every window of the application. */
export type Pin = { app: string; title: string }

/** Whatever is left out of an edit stays. An empty secret does not change it either: it is never shown again. */
export type LoginDraft = {
  id?: string | null
  name: string
  site?: string | null
  username?: string | null
  secret?: string | null
}
