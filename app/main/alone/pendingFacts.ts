import { keepFacts } from '../state/memory/pendingFacts'
import { chatsOf, type GivenChats } from './givenChats'

// What a run has noted about its user, until they say what to keep.
export { MAX_PENDING, noteFact } from '../state/memory/pendingFacts'

type Answer = Omit<Parameters<typeof keepFacts>[0], 'storage'> & Pick<GivenChats, 'storage'>

export const commit = ({ storage, ...answer }: Answer) =>
  keepFacts({ storage: chatsOf({ storage }).storage, ...answer })
