import { IPC } from '../../shared/ipc'
import type { ConnectorSetup } from '../../shared/records/agentStep'
import { unlessGivenUp } from '../chatTurn/leaving'
import { asRefusal } from '../mainProcess/refusals'
import { type SetupParts, say } from './askUntilSaved'
import { createConnectApi } from './connectApi/connectApi'
import { createConnectMcpServer } from './connectMcpServer/connectMcpServer'
import { newMcpCard, savedMcpCard } from './connectMcpServer/mcpCard'
import type { SaveTarget } from './outcomeWords'

export type RunConnectorSetup = ReturnType<typeof createConnectionSetup>

/** Connects what the user has asked for in a chat, or changes it. Answers what the foot of the page then says. */
export const createConnectionSetup = (parts: SetupParts) => {
  const { state, invoke } = parts
  const connectApi = createConnectApi(parts)
  const connectMcpServer = createConnectMcpServer(parts)

  const connectorTargets = async (): Promise<SaveTarget[]> => {
    const { projects } = await invoke(IPC.Connectors.List).catch(() => ({ projects: [] }))
    const ofProjects = projects.map(({ id, label }) => ({ id, label: `Project: ${label}` }))
    return [{ id: 'personal', label: 'Just me (this computer)' }, ...ofProjects]
  }

  const editConnection = async (
    conversationId: string,
    { existing: name, notes }: ConnectorSetup,
  ) => {
    const lookup = invoke(IPC.Connectors.Existing, { name }).catch(asRefusal)
    const answer = await unlessGivenUp(state, lookup)
    if (!answer) return ''
    if (!answer.ok) {
      const why = answer.error || 'it is not available.'
      await say(conversationId, `I couldn't open ${name}: ${why}`, invoke)
      return ''
    }
    const { ref, target, targetLabel, type, def } = answer
    const setup = { conversationId, targets: [{ id: target, label: targetLabel }] }
    if (type === 'mcp') return connectMcpServer(setup, savedMcpCard(ref, def, target))
    const sources = {
      name: def.api_name,
      urls: def.api_source_urls,
      notes: def.api_source_notes,
      corrections: notes ? [notes] : [],
    }
    return connectApi({ ...setup, sources, existing: { ref, def } })
  }

  return async (conversationId: string, setup: ConnectorSetup) => {
    if (setup.existing) return editConnection(conversationId, setup)
    const { type, name, url, urls, notes } = setup
    const targets = await connectorTargets()
    return type === 'mcp'
      ? connectMcpServer({ conversationId, targets }, newMcpCard({ name, url, target: 'personal' }))
      : connectApi({ conversationId, targets, sources: { name, urls, notes, corrections: [] } })
  }
}
