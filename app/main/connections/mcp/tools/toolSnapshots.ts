import { effectOf, isEnabled, textOf } from '../../../../shared/definitions'
import { withoutHiddenTexts } from '../../../../shared/hiddenCharacters'
import { isRecord } from '../../../../shared/isRecord'
import type { ToolSnapshot } from '../../../../shared/records/toolList'
import { type McpTool, usableTools } from '../../connection/operations/toolOperations'

/** Models accept no other names for tools. */
const TOOL_NAME = /^[\w.-]{1,128}$/

/** The tools that a server lists. What the user has decided about those of an earlier list still holds. */
export const toolSnapshots = (tools: unknown, previous: unknown) => {
  const known = new Map(usableTools(previous).map((tool) => [tool.name, tool]))
  const listed = usableTools(tools).filter(({ name }) => TOOL_NAME.test(name))
  // Some servers know only one page, and give it again for each further one.
  const distinct = new Map(listed.map((tool) => [tool.name, tool]))
  return Array.from(distinct.values(), (tool) => ({
    // Models are told no more of a tool than the user can read.
    ...described(withoutHiddenTexts(tool)),
    ...choicesFor(tool, known.get(tool.name)),
  }))
}

const described = ({ name, title, description, inputSchema, annotations }: McpTool) => ({
  name,
  ...(textOf(title) && { title: textOf(title) }),
  description: textOf(description),
  inputSchema: isRecord(inputSchema) ? inputSchema : { type: 'object' },
  ...(isRecord(annotations) && { annotations }),
})

type Choices = Pick<ToolSnapshot, 'x-velmo-effect' | 'x-velmo-enabled'>

const choicesFor = ({ annotations }: McpTool, known?: McpTool): Choices => {
  if (known) return { 'x-velmo-effect': effectOf(known), 'x-velmo-enabled': isEnabled(known) }
  const isReadOnly = isRecord(annotations) && annotations.readOnlyHint === true
  return { 'x-velmo-effect': isReadOnly ? 'read' : 'write', 'x-velmo-enabled': isReadOnly }
}
