import { createConnectorsController as createProgramConnectors } from '../connections/connectors'
import type { ApiRequest } from '../connections/webApi/request/buildApiRequest'
import { previewRequest } from '../connections/webApi/request/previewRequest'
import { type GivenVault, vaultOf } from './givenVault'

// All that is done with a connection, beside the program's own list of them.
export { connectionHosts } from '../connections/connection/address'
export { needsKey } from '../connections/connection/auth'
export { personalApi, personalMcp } from '../connections/connection/connectionRecords'
export { resolveConnection, resolveOperation } from '../connections/connection/findConnection'
export { apiArgsSchema } from '../connections/connection/inputs/apiArgsSchema'
export { tryOperation } from '../connections/connection/inputs/operationInputs'
export { validateArgs } from '../connections/connection/inputs/validateArgs'
export { apiOperations } from '../connections/connection/operations/apiOperations'
export { MAX_RESULT_CHARS } from '../connections/forModels/answerText'
export { indexText, plannerText, schemasText } from '../connections/forModels/promptBlocks'
export { mcpResultText } from '../connections/mcp/tools/mcpResultText'
export { opHash } from '../connections/saved/opHash'
export { httpResultText } from '../connections/webApi/httpResultText'
export { buildApiRequest } from '../connections/webApi/request/buildApiRequest'
export { sendHttp } from '../connections/webApi/sendHttp'

/** A request as its user sees it, without the key that it carries. */
export const requestPreview = (request: ApiRequest, key: string | null = null) =>
  previewRequest(request, key === null ? [] : [key])

type Dependencies = Parameters<typeof createProgramConnectors>[0]
/** The web APIs and MCP servers of a script's user, with their keys in its vault. */
export const createConnectorsController = ({
  credentials,
  ...dependencies
}: Omit<Dependencies, 'credentials'> & { credentials: GivenVault }) =>
  createProgramConnectors({ ...dependencies, credentials: vaultOf(credentials) })
