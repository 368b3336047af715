import { IPC, type RequestChannel } from '../../shared/ipc'
import type { Visit } from './createVisits'
import { ownersIn, type Person } from './people'
import type { Desktop } from './startDesktop'

export type Asked = [channel: string, argument: unknown]
/** Asks the program as its page does. Null when it has failed. */
export type Ask = <Argument, Answer>(
  channel: RequestChannel<Argument, Answer>,
  ...given: Argument extends void ? [] : [Argument]
) => Promise<Answer | null>

type Dependencies = {
  desktop: Pick<Desktop, 'ask'>
  visit: () => Visit | null
  /** Whose chats the program shows. */
  owner: () => Person
  note: (what: string) => void
  onProblem: (problem: string) => void
}

/** Asks the program for whoever is there, and notices what its window shows them of others. */
export const createAsking = ({ desktop, visit, owner, note, onProblem }: Dependencies) => {
  const asked: Asked[] = []
  const unanswered = new Set<Promise<unknown>>()
  const listed = new Set<Person>()

  const see = (where: string, what: unknown) => {
    const person = visit()?.person
    const strangers = ownersIn(what).filter((owner) => person && owner !== person)
    if (strangers.length > 0) {
      onProblem(`${person} sees in ${where}: ${JSON.stringify(what).slice(0, 1000)}`)
    }
  }
  const ask: Ask = async <Argument, Answer>(
    channel: RequestChannel<Argument, Answer>,
    ...[argument]: Argument extends void ? [] : [Argument]
  ) => {
    const during = visit()
    asked.push([channel, argument])
    if (String(channel) === IPC.Conversations.List) listed.add(owner())
    const answered = desktop.ask(channel, argument) as Promise<Answer>
    unanswered.add(answered)
    try {
      const answer = await answered
      // The page shows nobody what somebody else has asked for.
      if (during === visit()) see(channel, answer)
      return answer
    } catch (error) {
      note(`${channel} failed: ${error}`)
      return null
    } finally {
      unanswered.delete(answered)
    }
  }
  return {
    ask,
    /** Notices what the window shows now. */
    see,
    /** All that was asked so far. */
    asked,
    unanswered,
    /** The people whose chats were listed. */
    listed,
  }
}
