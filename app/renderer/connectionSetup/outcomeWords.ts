import { takesKey } from '../../shared/definitions'
import { lookUp } from '../../shared/lookUp'
import type { SavedConnection } from '../../shared/records/connections'
import { NOT_SIGNED_IN, type ServiceFailure } from '../../shared/records/serviceFailure'

/** A place where a connection can be saved. */
export type SaveTarget = { id: string; label: string }

const NO_CREDITS =
  "You're out of credits - drafting a connection uses the AI. Add credits and try again."
const NOT_DESCRIBED = 'Give it a name, and say when Velmo should use it.'
const NO_OPERATION = 'Tick at least one thing Velmo may do.'
const NO_TOOL = 'Tick at least one tool Velmo may use.'
const CONNECTION_GONE = 'That connection is no longer available.'

/** What the service and the main process call their refusals, in the user's words. */
const CONNECTOR_ERRORS: Record<string, string> = {
  insufficient_credits: NO_CREDITS,
  out_of_credits: NO_CREDITS,
  draft_failed: "Velmo couldn't draft this just now. Try again in a minute.",
  draft_too_long: 'That came out too long. Say which things you need it for, and draft again.',
  draft_no_operations:
    'Velmo found nothing it could call. Say what it should do with this API, and draft again.',
  draft_needs_source: 'Give Velmo a docs link or a few words about the API.',
  connector_notes_secret:
    'That looks like it includes a key or password. Leave it out - the key goes in the key box.',
  connector_name_invalid: 'Give it a short name without slashes.',
  api_name_taken: 'That project already has an API with this name.',
  mcp_server_name_taken: 'That project already has an MCP server with this name.',
  api_no_enabled_operations: NO_OPERATION,
  mcp_no_enabled_tools: NO_TOOL,
  forbidden: "You can't add things to that project.",
  project_not_found: 'That project is no longer available.',
  api_not_found: CONNECTION_GONE,
  mcp_server_not_found: CONNECTION_GONE,
  api_base_url_invalid:
    'Add the address it lives at - an http or https address, without a key in it.',
  mcp_server_url_invalid: "Add the server's address - an http or https address.",
  [NOT_SIGNED_IN.error]:
    'This takes a VelmoLink account: in Settings, choose "VelmoLink account" as the provider, and sign in.',
  'connectors: that name is taken':
    'You already have a connection with this name. Give this one another name.',
  'connectors: a name and a description are required': NOT_DESCRIBED,
  'connectors: at least one operation must be ticked': NO_OPERATION,
  'connectors: at least one tool must be ticked': NO_TOOL,
}

/** Why something about a connection did not work. */
export const connectorError = ({ error, message }: Pick<ServiceFailure, 'error' | 'message'>) =>
  lookUp(CONNECTOR_ERRORS, error) ?? (message || error || 'Something went wrong.')

/** What was saved, and where: one of the places that there were to choose from. */
export type SavedNow = Pick<SavedConnection, 'where'> & {
  names: string
  edited: boolean
  targets: SaveTarget[]
  target: string
  /** How it is sent a key, or "oauth" for a sign-in, or "none". */
  access?: string
}
/** What Velmo says in the chat once connections are saved. */
export const savedConnectorText = (
  names: string,
  { where, edited = false }: Pick<SavedConnection, 'where'> & { edited?: boolean },
  targets: SaveTarget[],
  { target, access = 'bearer' }: Pick<SavedNow, 'target' | 'access'>,
) => {
  const isPersonal = where === 'personal'
  if (edited) {
    return isPersonal
      ? `Changed ${names}. Velmo uses the new version from now on.`
      : `Saved your change to ${names}. Velmo uses it once the AI review approves it - usually within a minute.`
  }
  const place = targets.find(({ id }) => id === target)?.label ?? 'your project'
  return isPersonal
    ? `Connected ${names}, just for you. Ask me to use it any time.`
    : `Saved ${names} to ${place.replace(/^Project: /, '')}. It's ready once the AI review approves it - usually within a minute.${othersAccess(access)}`
}

/** What everybody else in the project does before they can use it. */
const othersAccess = (access: string) => {
  if (access === 'oauth') return ' Everyone in the project signs in for themselves.'
  return takesKey(access) ? ' Everyone in the project adds their own key.' : ''
}
