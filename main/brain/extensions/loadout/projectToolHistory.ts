import type { ContextMessage } from '#platform/agent/context.ts'
import { isSameDeclaration } from '#platform/models/declaredTools.ts'
import type { ModelTool } from '#platform/models/message.ts'

/**
 * Rewrites what a session told of its tools, as if it had always known which ones are `visible` now: each of them is
 * declared where it first was and never removed, and the others are not mentioned. Only a tool that changed on the way
 * is told of as it happened. So the list of tools begins as it did before, however often tools came and went, and
 * providers' caches hold. `current` gives the form in which a declaration is to be shown.
 */
export function projectToolHistory(
  messages: readonly ContextMessage[],
  visible: ReadonlySet<string>,
  current: (tool: ModelTool) => ModelTool,
): ContextMessage[] {
  const steady = steadyTools(messages, visible, current)
  const declared = new Set<string>()
  return messages.map((item) => {
    const { message } = item
    if (message.role !== 'system') return item
    const { toolsRemoved, toolsAdded } = message
    const removed = toolsRemoved?.filter(({ name }) => !steady.has(name) && declared.delete(name))
    const added = toolsAdded?.filter(({ name }) => {
      if (!visible.has(name) || (steady.has(name) && declared.has(name))) return false
      declared.add(name)
      return true
    }).map(current)
    return { ...item, message: { ...message, ...(removed && { toolsRemoved: removed }), ...(added && { toolsAdded: added }) } }
  })
}

/** The tools of which the history tells only one thing. */
function steadyTools(messages: readonly ContextMessage[], visible: ReadonlySet<string>, current: (tool: ModelTool) => ModelTool): ReadonlySet<string> {
  const first = new Map<string, ModelTool>()
  const changed = new Set<string>()
  for (const { message } of messages) {
    for (const tool of (message.role === 'system' && message.toolsAdded) || []) {
      if (!visible.has(tool.name)) continue
      const shown = current(tool)
      const known = first.get(tool.name)
      if (!known) first.set(tool.name, shown)
      else if (!isSameDeclaration(known, shown)) changed.add(tool.name)
    }
  }
  return new Set([...first.keys()].filter((name) => !changed.has(name)))
}
