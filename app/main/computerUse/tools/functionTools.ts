import { z } from 'zod'
import { asRecord } from '../../../shared/isRecord'
import type { InputAction } from '../../input/inputAction'
import { InputActionSchema } from '../../input/inputActionSchema'
import { stripNulls } from '../../modelAccess/answers/modelJson'
import { toStrictParameters } from '../../modelAccess/answers/strictJsonSchema'
import {
  CONTROL_TOOL_NAMES,
  CONTROL_TOOLS,
  type ControlToolOptions,
  REQUEST_CREDENTIAL_VAULT_SUFFIX,
} from './controlToolTexts'
import { readArguments } from './toolCall'

/** Operations of the system that a model should not do by hand, in the order in which it is offered them. */
export const CUA_TOOL_DESCRIPTIONS = {
  launchApp:
    'Open or switch to a desktop application by name via the OS launcher (browser, editor, file manager, etc.). Prefer this over hunting for a desktop or taskbar icon. NOT for websites — use openUrl.',
  openUrl:
    "Open a website or web page by its URL, in a new tab: the pages already open keep their tabs. It opens in the browser this run is using - the one you last opened or brought to the front with launchApp or focusWindow, or that an earlier openUrl used - and in the user's default browser when the run has not used one yet; it launches/activates that browser for you. To use a particular browser, call launchApp for it first, then openUrl. Prefer this over typing a URL into an address bar, which replaces the page that tab was showing. If you only have a name, supply the URL (e.g. https://www.wikipedia.org).",
  focusWindow:
    'Bring an already-open application or window to the front by its name or title. Prefer this over clicking a taskbar/dock icon or Alt-Tabbing to reach a window you cannot see. NOT for launching — use launchApp if the app may not be open yet.',
  windowOp:
    "Minimize, maximize, or close the currently active window. Prefer this over aiming at the small title-bar buttons, which are easy to miss. Close takes the whole window, in a browser or another tabbed app every tab in it: to close one tab, use the app's own close-tab shortcut instead.",
  showDesktop:
    'Minimize all windows to reveal the desktop. Prefer this over minimizing windows one by one when you need something on the desktop.',
  newTab:
    "Open a new, empty tab in the frontmost browser, for a page you will reach by typing or searching there: the tab that was in front keeps its page. Prefer this over clicking the browser's small + button.",
} satisfies Partial<Record<InputAction['type'], string>>

export const CUA_FUNCTION_TOOL_NAMES = Object.keys(CUA_TOOL_DESCRIPTIONS)
export const CUA_CONTROL_TOOL_NAMES: string[] = [...CONTROL_TOOL_NAMES]

/** Whether there is such a tool, offered in this run or not. */
export const isCuaFunctionTool = (name: string) => CUA_FUNCTION_TOOL_NAMES.includes(name)
export const isCuaControlTool = (name: string) => CUA_CONTROL_TOOL_NAMES.includes(name)

export const buildCuaFunctionTools = () => functionTools().map(toResponsesTool)
export const buildAnthropicFunctionTools = () => functionTools().map(toAnthropicTool)

export const buildCuaControlTools = (options?: ControlToolOptions) =>
  controlTools(options).map(toResponsesTool)
export const buildAnthropicControlTools = (options?: ControlToolOptions) =>
  controlTools(options).map(toAnthropicTool)

type Tool = {
  name: string
  description: string
  parameters: ReturnType<typeof toStrictParameters>
}
const toResponsesTool = ({ name, description, parameters }: Tool) => ({
  type: 'function' as const,
  name,
  description,
  parameters,
  strict: true,
})
const toAnthropicTool = ({ name, description, parameters }: Tool) => ({
  name,
  description,
  input_schema: parameters,
})

const functionTools = (): Tool[] =>
  Object.entries(CUA_TOOL_DESCRIPTIONS).map(([name, description]) => {
    const option = InputActionSchema.options.find(({ shape }) => shape.type.value === name)
    if (!option) throw new Error(`CUA function tool "${name}" is not an InputAction variant`)
    // The run sizes all pauses itself.
    const { type, afterMs, ...fields } = option.shape
    return { name, description, parameters: toStrictParameters(fields) }
  })

const controlTools = (options: ControlToolOptions = {}): Tool[] =>
  CONTROL_TOOLS.filter(({ offeredWith }) => !offeredWith || options[offeredWith]).map(
    ({ name, description, fields }) => ({
      name,
      description:
        name === 'requestCredential' && options.includeCredentialTools
          ? `${description} ${REQUEST_CREDENTIAL_VAULT_SUFFIX}`
          : description,
      parameters: toStrictParameters(fields),
    }),
  )

type FunctionAction = { ok: true; action: InputAction } | { ok: false; error: string }

/** What a model's call of a function tool does, or what is wrong with the call. */
export const buildFunctionAction = (name: string, args?: unknown): FunctionAction => {
  if (!isCuaFunctionTool(name)) return { ok: false, error: `unknown tool "${name}"` }
  const given = readArguments(args)
  if (given === null) return { ok: false, error: 'arguments were not valid JSON' }
  const { afterMs, ...fields } = asRecord(stripNulls(given))
  const { data: action, error } = InputActionSchema.safeParse({ ...fields, type: name })
  return action ? { ok: true, action } : { ok: false, error: z.prettifyError(error) }
}
