import { type AgentTool, type ExtensionApi, ExtensionHost } from '#platform/agent/extension.ts'

import type { Brain } from '../brain.ts'
import { argumentFault, parametersOf, type Tool, type Tools } from '../tools/tool.ts'
import { calls as words } from '../words/calls.ts'
import { formOf } from './authorization.ts'
import type { RunContext, RunRequest } from './runContext.ts'

export const offeredTools = ({ tools }: Brain, request: RunRequest): Tools =>
  Object.fromEntries(Object.entries(tools).filter(([name, tool]) => (tool.suits?.(request) ?? true) && (request.offers?.(tool, name) ?? true)))

/** The run's tools and all extensions. One that can't be registered ends the run: it never works with a part of them. */
export function loadExtensions(brain: Brain, run: RunContext): ExtensionHost {
  const extensions = Object.values(brain.extensions).sort((a, b) => Number(a.isLast) - Number(b.isLast))
  return new ExtensionHost([
    (api) => {
      for (const [name, tool] of Object.entries(run.tools)) api.registerTool(agentTool(name, tool, brain, run))
    },
    ...extensions.map(({ register }) => (api: ExtensionApi) => register(api, brain, run)),
  ])
}

function agentTool(name: string, tool: Tool, brain: Brain, run: RunContext): AgentTool {
  const { description, exposure, parallel, prepare } = tool
  const execute = tool.bind(brain, run)
  return {
    name,
    description,
    parameters: parametersOf(tool),
    exposure,
    mode: parallel && 'parallel',
    prepare,
    // JSON Schema can't tell all that the tool's own schema does, and reads its patterns differently.
    faultOf: (input) => argumentFault(tool, input),
    execute: async ({ id, input }, { signal }, update) => {
      const permit = run.permits.get(id)
      run.permits.delete(id)
      if (permit?.form !== formOf(name, input)) throw new Error(words.notAuthorized)
      return execute(input, { id, signal, update, leave: permit.leave })
    },
  }
}
