import { effectOf, isEnabled, shortSummary, textOf } from '../../../../shared/definitions'
import { isNestedTooDeeply } from '../../../../shared/isNestedTooDeeply'
import { isRecord } from '../../../../shared/isRecord'
import { shortLine } from '../../../../shared/oneLine'
import { plainLine } from '../../../projects/projectNames'

/** The widest summary of an operation. */
export const SUMMARY_MAX = 140

export type ToolOperation = {
  /** The tool's name. */
  id: string
  summary: string
  description: string
  effect: 'read' | 'write'
  inputSchema: Record<string, unknown>
}

/** The tools of an MCP server as they were saved. */
export const toolOperations = (tools: unknown) => usableTools(tools).map(toOperation)

/** The tools that the user lets the agent use. */
export const enabledToolOperations = (tools: unknown) =>
  usableTools(tools).filter(isEnabled).map(toOperation)

export type McpTool = { name: string; [member: string]: unknown }

/** The usable tools of a list in which anything may stand. */
export const usableTools = (tools: unknown) => (Array.isArray(tools) ? tools.filter(isTool) : [])

const isTool = (value: unknown): value is McpTool =>
  isRecord(value) && typeof value.name === 'string' && !isNestedTooDeeply(value)

const toOperation = (tool: McpTool): ToolOperation => {
  const description = textOf(tool.description)
  return {
    id: plainLine(tool.name),
    summary: shortSummary(shortLine(description, SUMMARY_MAX)),
    description,
    effect: effectOf(tool),
    inputSchema: isRecord(tool.inputSchema) ? tool.inputSchema : { type: 'object' },
  }
}
