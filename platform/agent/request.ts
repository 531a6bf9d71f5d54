/*
 * Builds the next request to a model from the session and the active tools. What the model has
 * been told of its tools lies in the session as system messages; the difference to the active
 * tools is appended first, so that this very request carries it. Handlers may then change the
 * messages, and at the end the whole request.
 */
import { declaredTools, isSameDeclaration } from '../models/declaredTools.ts'
import type { ModelTool, SystemMessage } from '../models/message.ts'
import type { ModelRequest } from '../models/stream.ts'
import { contextOf } from './context.ts'
import type { ActiveRun, ExtensionHost } from './extension.ts'

/** What a model is asked next. */
export async function requestOf(run: ActiveRun, extensions: ExtensionHost, sections: ReadonlyMap<string, string>): Promise<ModelRequest> {
  const { model, session, signal } = run
  await extensions.emit('turn_start', { run })
  const declaration = declareTools(contextOf(session.entries).map(({ message }) => message), extensions)
  if (declaration) session.append({ type: 'message', message: declaration })
  const system: SystemMessage = { role: 'system', text: [...sections.values()].filter(Boolean).join('\n\n') }
  // The system text is put in front for this request alone and is not appended to the session. The
  // tools are read from the messages that come back, so a handler that drops a declaration also
  // changes the tools offered.
  const context = await extensions.emit('context_with_system', { run, messages: [{ message: system }, ...contextOf(session.entries)] })
  const messages = await session.pictures.putInto(context.messages.map(({ message }) => message), model)
  const request = {
    provider: model.provider,
    model: model.id,
    messages,
    tools: declaredTools(messages),
    thinking: model.thinking,
    maxTokens: model.maxTokens,
    signal,
  }
  return (await extensions.emit('before_provider_request', { run, request })).request
}

/**
 * What the model must still be told for it to know exactly the active tools. Being part of the session, declarations
 * keep their order from request to request, as providers' caches need it.
 */
function declareTools(messages: Parameters<typeof declaredTools>[0], extensions: ExtensionHost): SystemMessage | undefined {
  const declared = new Map(declaredTools(messages).map((tool) => [tool.name, tool]))
  const active = new Map(extensions.activeTools().flatMap((name) => {
    // An active name without a registered tool is skipped, and so counts as removed if it was
    // declared before.
    const tool = extensions.tool(name)
    return tool ? [[name, { name, description: tool.description, parameters: tool.parameters }] as const] : []
  }))
  const isKnown = (tool: ModelTool): boolean => {
    const known = declared.get(tool.name)
    return known !== undefined && isSameDeclaration(known, tool)
  }
  const toolsAdded = [...active.values()].filter((tool) => !isKnown(tool))
  // A tool whose declaration changed stands in both lists. With a and b declared, and a new b and
  // c active, b and c are added, a and b removed.
  const toolsRemoved = [...declared.keys()].filter((name) => !active.has(name) || toolsAdded.some((tool) => tool.name === name)).map((name) => ({ name }))
  if (toolsAdded.length + toolsRemoved.length === 0) return undefined
  return { role: 'system', text: '', toolsAdded, toolsRemoved }
}
