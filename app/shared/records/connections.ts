import type { ApiDraft, ConnectorDefinition } from './connectorDraft'

/** All that the user has of connections, as the settings and the cards show it. */
export type ConnectionsView = {
  /** Whether keys can be saved on this system. */
  available: boolean
  /** The user's own come first. */
  connections: ConnectionRow[]
  /** What the user always allows. */
  grants: ConnectionGrant[]
  /** Where a connection can be saved. */
  projects: { id: string; label: string }[]
}

export type ConnectionRow = {
  ref: string
  id: string
  name: string
  kind: 'api' | 'mcp'
  /** How the key is sent, or "oauth" for a sign-in, or "none". */
  auth: string
  /** Where the user gets the key. */
  authHelp: string | null
  /** "personal" for the user's own connections. The others have the access of their project. */
  access: string
  projectId: string | null
  /** Its heading in the settings. */
  group: string
  ops: { id: string; summary: string }[]
  /** Where a key would be sent. */
  hosts: string[]
  /** True also for a connection that needs none. */
  hasKey: boolean
  /** Told only of the user's own connections. */
  canTry?: boolean
}
export type ConnectionGrant = { hash: string; label: string; at: number }

/** Asks the service to draft the definition of an API from what is written about it. */
export type DraftRequest = {
  name: string
  /** The addresses of its documentation. */
  urls?: string[]
  notes?: string
  /** The changes that the user has asked for so far, to the previous definition. */
  corrections?: string[]
  previous?: object | null
}

/** Asks for a call of an API that is not saved yet, or changed, with the key that the user has typed. */
export type DraftTrial = {
  def: ApiDraft
  key: string | null
  /** The saved connection that the card changes. */
  ref?: string | null
}

/** Asks for a connection by its name. A web API and an MCP server may have the same. */
export type ExistingRequest = { name?: string; type?: 'api' | 'mcp' }

/** A connection that a chat is about to change, and the one place where it can be saved. */
export type ExistingConnection =
  | ({ ok: true; ref: string; target: string; targetLabel: string } & ConnectorDefinition)
  | { ok: false; error: string; status?: number | null }

/** What a connection card has when the user clicks "Save". */
export type ConnectionToSave = ConnectorDefinition & {
  key?: string | null
  /** The sign-in that was made on the card. */
  signInId?: string | null
  /** A project's id, or "personal". */
  target?: string
  /** The connection that a chat changes, and whether its tools were listed anew. */
  existing?: { ref: string; refetched?: boolean }
  /** Another connection of the same name is kept, and this one not saved. Otherwise a new one takes its place. */
  isNew?: boolean
  /** This connection was split off that one, and gets its key. */
  keyFrom?: string
}
export type SavedConnection = {
  ok: true
  where: 'personal' | 'project'
  ref: string
  edited?: true
}

/** Names a saved MCP server, or the one on a connection card. */
export type SignInRequest = { ref: string } | { ref?: null; url: string; name: string }
/** Only the sign-in of a card has an id, with which the card can use and save it. */
export type SignInAnswer =
  { ok: true; signInId?: string } | { ok: false; cancelled?: boolean; error: string }

/** Asks an MCP server for its tools, with what a connection card has of it. */
export type ToolListRequest = {
  url: string
  auth: string
  authParam: string | null
  key: string | null
  signInId: string | null
  /** The connection that a chat changes. */
  ref: string | null
  previous: unknown[] | null
}

/** How a connection was tried. Without an operation, nothing was sent. */
export type Trial = {
  ok: boolean
  operation?: string
  inputs?: Record<string, unknown>
  status?: number | null
  output?: string
  error?: string
  /** What the answer held in place of data, though its status was a good one. */
  instead?: 'a web page' | 'an error'
  needsKey?: boolean
  /** The connection has nothing that can be tried. */
  untried?: boolean
}
