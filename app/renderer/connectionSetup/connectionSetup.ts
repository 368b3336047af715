import { IPC } from '../../shared/ipc'
import type { ConnectorSetup } from '../../shared/records/agentStep'
import { unlessGivenUp } from '../chatTurn/leaving'
import { asRefusal } from '../mainProcess/refusals'
import { findProject } from '../projects/projectScope'
import { appendConnectorMessage, type SetupParts } from './askUntilSaved'
import { createConnectApi } from './connectApi/connectApi'
import { createConnectMcpServer } from './connectMcpServer/connectMcpServer'
import { newMcpCard, savedMcpCard } from './connectMcpServer/mcpCard'
import { freeName } from './freeName'

export type RunConnectorSetup = ReturnType<typeof createConnectionSetup>

/** Connects what the user has asked for in a chat, or changes it. Answers what the foot of the page then says. */
export const createConnectionSetup = (parts: SetupParts) => {
  const { state, invoke } = parts
  const connectApi = createConnectApi(parts)
  const connectMcpServer = createConnectMcpServer(parts)

  /** Where a new connection can be saved, and which names it cannot have there. */
  const findPlaces = async (type: ConnectorSetup['type']) => {
    const none = { projects: [], connections: [] }
    const { projects, connections } = await invoke(IPC.Connectors.List).catch(() => none)
    // No new chat begins in a blocked project, so nothing that is saved there could be used.
    const ofProjects = projects
      .filter(({ id }) => !findProject(state.projects.value, id)?.isBlocked)
      .map(({ id, label }) => ({ id, label: `Project: ${label}` }))
    const own = connections.filter(({ access, kind }) => access === 'personal' && kind === type)
    return {
      targets: [{ id: 'personal', label: 'Just me (this computer)' }, ...ofProjects],
      takenNames: own.map(({ name }) => name),
    }
  }

  const editConnection = async (conversationId: string, wanted: ConnectorSetup) => {
    const { existing: name, notes } = wanted
    const lookup = invoke(IPC.Connectors.Existing, { name, type: wanted.type }).catch(asRefusal)
    const answer = await unlessGivenUp(state, lookup)
    if (!answer) return ''
    if (!answer.ok) {
      const why = answer.error || 'it is not available.'
      await appendConnectorMessage(conversationId, `I couldn't open ${name}: ${why}`, invoke)
      return ''
    }
    const { ref, target, targetLabel, type, def } = answer
    const { takenNames } = await findPlaces(type)
    const setup = { conversationId, targets: [{ id: target, label: targetLabel }], takenNames }
    if (type === 'mcp') return connectMcpServer(setup, savedMcpCard(ref, def, target))
    const sources = {
      name: def.api_name,
      urls: def.api_source_urls,
      notes: def.api_source_notes ?? '',
      corrections: notes ? [notes] : [],
    }
    return connectApi({ ...setup, sources, existing: { ref, def } })
  }

  return async (conversationId: string, setup: ConnectorSetup) => {
    if (setup.existing) return editConnection(conversationId, setup)
    const { type, name, url, urls, notes } = setup
    const places = { conversationId, ...(await findPlaces(type)) }
    if (type !== 'mcp') {
      return connectApi({ ...places, sources: { name, urls, notes, corrections: [] } })
    }
    const ownName = freeName(name, places.takenNames)
    return connectMcpServer(places, newMcpCard({ name: ownName, url, target: 'personal' }))
  }
}
