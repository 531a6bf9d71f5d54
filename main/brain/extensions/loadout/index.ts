import * as z from 'zod'

import { discovery } from '../../words/discovery.ts'
import { parametersOf, type Tools } from '../../tools/tool.ts'
import { defineExtension } from '../extension.ts'
import { projectToolHistory } from './projectToolHistory.ts'

const NAME = 'tool_discover'
const MAX_GROUPS = 3

/**
 * Lets the model load deferred tools by their groups. A run begins with the groups that the Bot's latest replies in the
 * topic made use of.
 */
export const extensions = defineExtension((api, { store }, { tools, request: { bot, topicId }, outlet }) => {
  const groups = loadableGroups(tools)
  const used = new Set<string>()
  const load = (names: readonly string[]): string[] => {
    const loaded = names.flatMap((name) => groups.get(name) ?? [])
    api.setActiveTools([...new Set([...api.activeTools(), ...loaded])])
    return loaded
  }

  if (groups.size > 0) {
    const schema = z.strictObject({ groups: z.array(z.enum([...groups.keys()])).min(1).max(MAX_GROUPS) })
    api.registerTool({
      name: NAME,
      description: discovery.description(groups),
      // The names stand in the description alone, so that a new group changes nothing else of the tool.
      parameters: parametersOf({ schema: anyGroups }),
      execute: async ({ input }) => ({ content: [{ type: 'text', text: discovery.loaded(load(schema.parse(input).groups)) }] }),
    })
    api.on('before_agent_start', () => void load(store.toolGroups.recent(bot.id, topicId)))
  }
  api.on('context_with_system', ({ messages }) => {
    const description = discovery.description(groups)
    return {
      messages: projectToolHistory(messages, new Set(api.activeTools()), (tool) => (tool.name === NAME ? { ...tool, description } : tool)),
    }
  })
  api.on('tool_execution_start', ({ call }) => {
    const group = tools[call.name]?.group
    if (group === undefined || !groups.has(group)) return
    used.delete(group)
    used.add(group)
  })
  api.on('agent_settled', ({ outcome }) => {
    if (outcome !== 'completed' || used.size === 0 || !outlet.messageId) return
    store.toolGroups.remember(outlet.messageId, bot.id, topicId, [...used].reverse().slice(0, MAX_GROUPS))
  })
})

const anyGroups = z.strictObject({ groups: z.array(z.string()).min(1).max(MAX_GROUPS) })

/** The names of the tools that the model doesn't know at first, by group. */
function loadableGroups(tools: Tools): ReadonlyMap<string, readonly string[]> {
  const groups = new Map<string, string[]>()
  for (const [name, { group = name, exposure }] of Object.entries(tools)) {
    if (exposure === 'deferred') groups.set(group, [...(groups.get(group) ?? []), name])
  }
  return groups
}
