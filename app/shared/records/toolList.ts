import type { ServiceFailure } from './serviceFailure'

/** A tool of an MCP server, as connections keep it. */
export type ToolSnapshot = {
  name: string
  title?: string
  description: string
  /** A JSON Schema. */
  inputSchema: Record<string, unknown>
  /** What the server itself says of the tool's effects. */
  annotations?: Record<string, unknown>
  /** Whatever is not "read" changes something, and needs the user's approval the first time. */
  'x-velmo-effect': 'read' | 'write'
  /** Whether the agent may use it. */
  'x-velmo-enabled': boolean
}

/** What an MCP server answered when it was asked for its tools. */
export type ToolList =
  { ok: true; protocolVersion: string; tools: ToolSnapshot[] } | ToolListFailure

export type ToolListFailure = {
  ok: false
  /** The page puts this phrase into a sentence of its own. */
  error: string
  /** "auth" when the server wants another key, or one at all. */
  kind?: string | null
  /** The server takes a sign-in. */
  signIn?: boolean
  /** The user has to give a key or to sign in first. */
  needsKey?: true
}

/** `tools` counts those that a project was given. */
export type RefetchedTools =
  { ok: true; tools: number } | (ToolListFailure & Pick<ServiceFailure, 'status'>)
