import { isDeepStrictEqual } from 'node:util'

import type { ModelMessage, ModelTool } from './message.ts'

/** The tools that a model may call after these messages, in the order in which it was told of them. */
export function declaredTools(messages: readonly ModelMessage<unknown>[]): ModelTool[] {
  const declared = new Map<string, ModelTool>()
  for (const message of messages) {
    if (message.role !== 'system') continue
    for (const { name } of message.toolsRemoved ?? []) declared.delete(name)
    for (const tool of message.toolsAdded ?? []) declared.set(tool.name, tool)
  }
  return [...declared.values()]
}

export const isSameDeclaration = (a: ModelTool, b: ModelTool): boolean =>
  a.name === b.name && a.description === b.description && isDeepStrictEqual(a.parameters, b.parameters)
