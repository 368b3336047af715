import { LOOKS } from '../../../../shared/documentedOperations'
import type { ConnectorApproval } from '../../../../shared/records/runStage'
import { opHost } from '../../../connections/connection/address'
import type { Connection } from '../../../connections/connection/connection'
import { carriesFile } from '../../../connections/connection/inputs/fileFields'
import { hidesDeed, isMutation } from '../../../connections/connection/inputs/hiddenDeed'
import { opHash, opTerms } from '../../../connections/saved/opHash'
import type { ConnectionCall } from '../../tools/connectionCalls'
import type { Drive } from '../drive'

export type Missing =
  | { kind: 'key' }
  | {
      kind: 'write'
      hash: string
      onlyOnce?: ConnectorApproval['onlyOnce']
    }

/** What the user has yet to give, or to allow, before a call may be made. */
export const connectorGate = async (
  { user, owner, settingsState }: Pick<Drive, 'user' | 'owner' | 'settingsState'>,
  { conn, op, args }: ConnectionCall,
): Promise<Missing | null> => {
  const { connectors } = user
  if (!connectors) return null
  if (!(await connectors.hasKey(owner, conn, opHost(conn, op)))) return { kind: 'key' }
  if (settingsState.autonomousMode) return null
  const hash = opHash(conn, op)
  if (carriesFile(op, args)) return { kind: 'write', hash, onlyOnce: 'sendsFile' }
  if (hidesDeed(op, args)) return { kind: 'write', hash, onlyOnce: 'hidesDeed' }
  const isKnownToRead = async () =>
    isLook(op) || (!isDeletion(op) && (await isUsersWord(connectors, owner, conn)))
  if (op.effect === 'read' && !isMutation(args) && (await isKnownToRead())) return null
  const isGranted = await connectors.isGranted(owner, hash, opTerms(conn, op))
  return isGranted ? null : { kind: 'write', hash }
}

const isLook = (op: ConnectionCall['op']) => 'method' in op && LOOKS.includes(op.method)
/** A deletion always asks: the user may have saved a draft unread, as it was made from somebody's documentation. */
const isDeletion = (op: ConnectionCall['op']) => 'method' in op && op.method === 'DELETE'

/** Whether the user answers for the definition. In somebody else's, a deletion could pass for a look. */
const isUsersWord = async (
  connectors: NonNullable<Drive['user']['connectors']>,
  owner: string,
  { access, id }: Connection,
) => access === 'own' || (access === 'personal' && (await connectors.isAsSaved(owner, id)))
