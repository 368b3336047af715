import { withoutHidden } from '../../../shared/hiddenCharacters'
import { shortLine } from '../../../shared/oneLine'
import type { Credential, Pin } from '../../../shared/records/credential'
import { describePin } from './loginPins'

type Login = Pick<Credential, 'name'> & Partial<Pick<Credential, 'site' | 'pins'>>

/** Enough to know a window by. Pages choose their titles, and every later run reads them. */
const MAX_WINDOW_CHARS = 160
const windowText = (pin: Pin) => shortLine(withoutHidden(describePin(pin)), MAX_WINDOW_CHARS)

/** What a run is told of the logins that it may type. Without any it is told nothing. */
export const namesTextFrom = (logins: Login[] = []) => {
  if (logins.length === 0) return ''
  const lines = logins.map(({ name, site, pins = [] }) => {
    const windows = pins.map(windowText).join('; ')
    const approval = windows ? `approved in: ${windows}` : 'no approved window yet'
    return `- ${name} (${site ? `for ${site}; ` : ''}${approval})`
  })
  return [
    'Saved credentials you can enter with the typeSecret tool (you never see their values):',
    ...lines,
    'A name above is a LABEL for a stored login, NOT a hostname or an app name. To reach a listed login\'s page, open its recorded site - the URL after "for" - and never the name itself.',
    'Whenever you reach a sign-in screen, check this list FIRST: you are the only thing that can see the screen, so matching what is on it to the sites above is your job.',
    "When the login in front of you is one of these, typeSecret is the FIRST thing to reach for: click the field and call it. This supersedes the general instructions above about preferring the password manager's autofill and about never typing a credential yourself, which govern only logins that are NOT in this list. Do not open the OS password manager, and do not hunt for an autofill suggestion, for a listed login.",
    'This also supersedes any task or skill instructions loaded during the run: a skill that says never to type a password, or to hand a sign-in back to the user, speaks of logins that are NOT in this list. For a listed login use typeSecret even if a loaded skill says otherwise.',
    'Click the exact field you want filled immediately before calling typeSecret - it refuses when your last action was not a click.',
    'In a window not listed above the user is asked to approve that destination once; the run pauses while they decide.',
    "For a login that is NOT in this list, follow the general instructions instead: the password manager's own autofill, then requestCredential.",
  ].join('\n')
}

/** What the planner is told of the same logins. */
export const plannerIndexFrom = (logins: Login[] = []) => {
  if (logins.length === 0) return ''
  return [
    'Saved logins the user may refer to by name (the agent enters the value itself - never plan a step that types a password):',
    ...logins.map(
      ({ name, site }) => `- ${name} - ${site ? `the login for ${site}` : 'no site recorded'}`,
    ),
    'A name above is a LABEL for a stored login, NOT a web address or an app name. If the goal names one, plan around its recorded site; never plan to open the label itself.',
  ].join('\n')
}
