/*
 * Turns what a server lists into the tools that are stored, compares two stored lists, and shapes
 * a stored tool for pages. Digests of the definitions link the first two: they tell whether an
 * earlier decision still holds and whether a list has changed.
 */
import { createHash } from 'node:crypto'

import type { ConnectorTool } from '#contract/connectors/connector.ts'
import { cutText } from '#contract/common/text.ts'
import type { Tool } from '#platform/mcp/client.ts'
import { stableStringify } from '#platform/mcp/toolCall.ts'
import type { StoredTool } from '#store/connectors/connectorToolsRepo.ts'

import { StartFault } from './startFault.ts'

const MAX_TOOLS = 1000
const MAX_LIST_BYTES = 4 * 1024 * 1024

/**
 * A server's list of tools with what the person decided about them. A tool that has changed is a new one: what it may do
 * without asking is decided anew. Servers only suggest that a tool reads; the person's word counts.
 */
export function toolsFrom(listed: readonly Tool[], known: readonly StoredTool[]): StoredTool[] {
  const size = listed.reduce((sum, tool) => sum + JSON.stringify(tool).length, 0)
  // A list beyond a limit is refused as a whole, while tools with an empty or overlong name are
  // just left out below.
  if (listed.length > MAX_TOOLS || size > MAX_LIST_BYTES) throw new StartFault('tools_invalid')
  const decided = new Map(known.map((tool) => [tool.name, tool]))
  return listed.filter(({ name }) => name !== '' && name.length <= 4096).map((definition) => {
    const definitionDigest = createHash('sha256').update(stableStringify(definition)).digest('hex')
    const before = decided.get(definition.name)
    const isSame = before?.definitionDigest === definitionDigest
    // If only the description of a known tool changes, its digest differs and `readOnly` falls
    // back to false, but a disabled tool stays disabled. A new name starts enabled and not
    // read-only.
    return { name: definition.name, definition: { ...definition }, definitionDigest, enabled: before?.enabled ?? true, readOnly: isSame && before.readOnly }
  })
}

/**
 * Order counts: the same tools in another order are another list.
 */
export const isSameList = (one: readonly StoredTool[], other: readonly StoredTool[]): boolean =>
  one.length === other.length && one.every((tool, index) => tool.definitionDigest === other[index]?.definitionDigest)

export function shownTool({ name, definition, enabled, readOnly }: StoredTool, catalogVersion: number): ConnectorTool {
  const { description, annotations } = definition
  const title = (definition.title ?? annotations?.title ?? '').trim()
  // A tool that claims both to read only and to destroy gets no suggestion.
  const seemsReadOnly = annotations?.readOnlyHint === true && annotations.destructiveHint !== true
  return {
    tool: name, readOnly, enabled, catalogVersion,
    ...(title && { title: cutText(title, 200) }), ...(description && { description: cutText(description, 4096) }), ...(seemsReadOnly && { suggestedReadOnly: true }),
  }
}
