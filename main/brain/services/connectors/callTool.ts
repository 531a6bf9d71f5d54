/*
 * Carries a model's call to a connection's tool, from the name it used to the content it reads
 * back. The permissions are first told what the call would do, together with the digest of the
 * tool's definition; the call itself looks the tool up again and compares that digest once the
 * server runs. Each outcome goes into the audit log, and each error is sorted by whether the tool
 * may have run, since that decides what the model is told. Errors that came before delivery are
 * wrapped on the way out and unwrapped again for the explanation.
 */
import { cutText } from '#contract/common/text.ts'
import { ExecError } from '#platform/base/execError.ts'
import type { ToolResult } from '#platform/agent/extension.ts'
import { McpCallError } from '#platform/mcp/callError.ts'
import type { CallToolResult } from '#platform/mcp/client.ts'
import { guardMcpOutput } from '#platform/mcp/outputGuard.ts'
import { resolveMcpResultContent } from '#platform/mcp/resultContent.ts'
import type { StoredConnector } from '#store/connectors/connectorsRepo.ts'
import type { StoredTool } from '#store/connectors/connectorToolsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import type { ToolCall } from '../../tools/tool.ts'
import { UnusableArguments, type Wants } from '../../tools/wants.ts'
import { connections as words } from '../../words/connections.ts'
import { availabilityOf, usableConnections } from './availability.ts'
import { services as connectorsOf } from './index.ts'
import { StartFault } from './startFault.ts'

export interface WantedTool {
  readonly connection: string
  readonly tool: string
  readonly arguments?: Readonly<Record<string, unknown>> | undefined
}

interface FoundTool {
  readonly connector: StoredConnector
  readonly tool: StoredTool
}

/** The connections that the run's Bot can use, by the names that it is told. */
export const connectionsOf = (brain: Brain, { request: { bot, cause } }: RunContext): StoredConnector[] =>
  usableConnections(brain, connectorsOf(brain), bot.id, cause?.groupId ?? undefined)

/**
 * Looks only among the connections that the run's Bot can use, and takes the first whose id, name
 * or server id matches without regard to case. With no match it throws the reason for the group,
 * if the run has one, or else for the Bot.
 */
export function findConnection(brain: Brain, run: RunContext, named: string, tool?: string): StoredConnector {
  const wanted = named.trim().toLowerCase()
  const found = connectionsOf(brain, run).find(({ id, name, serverId }) => [id, name.toLowerCase(), serverId.toLowerCase()].includes(wanted))
  const { bot, cause } = run.request
  const target = cause?.groupId ? { kind: 'group' as const, id: cause.groupId } : { kind: 'bot' as const, id: bot.id }
  // A found connection is asked about again as the Bot's own, so one that is open only through the
  // group gives 'no_access_bot'. That reason is let through below, as the group's access was
  // already checked.
  const availability = availabilityOf(brain, connectorsOf(brain), { target: found ? { kind: 'bot', id: bot.id } : target, connection: found?.id ?? named, tool })
  // One that failed is tried again: the person may have mended what was wrong.
  if (!found || !['available', 'error', 'no_access_bot'].includes(availability.reason)) throw new UnusableArguments(words.unavailable(availability))
  return found
}

function findTool(brain: Brain, run: RunContext, { connection, tool: name }: WantedTool): FoundTool {
  const connector = findConnection(brain, run, connection, name)
  // The tool has to be named exactly as it is stored, unlike the connection.
  const tool = brain.store.connectorTools.get(connector.id, name)
  if (!tool) throw new UnusableArguments(words.unknownTool(connector.name, name))
  return { connector, tool }
}

/** What a call would do, for the permissions: reading goes by what the person gave, and what writes is shown to them first. */
export function wantsOf(brain: Brain, run: RunContext, wanted: WantedTool): Wants {
  const { connector, tool } = findTool(brain, run, wanted)
  const { id: connectorId, name, revision, catalogVersion, settings } = connector
  const access = brain.store.installations.get(connector.installationId)?.access.mode
  const common = { connectorId, tool: tool.name, definitionDigest: tool.definitionDigest, revision }
  const display = { name: { zh: name, en: name }, tool: tool.name, description: cutText(tool.definition.description ?? '', 4096) }
  if (tool.readOnly) {
    // A connection set to always ask beats the installation's access mode; 'ask_first' leaves the
    // consent out, and otherwise it counts as given.
    const consent = settings.confirmationMode === 'always_ask' ? { consent: 'each_time' as const } : access === 'ask_first' ? {} : { consent: 'given' as const }
    return { connection: { ...common, display, ...consent } }
  }
  // The round trip through JSON makes a copy and drops what JSON can't hold, such as undefined
  // values, so the text shown and the arguments kept beside it agree.
  const args = JSON.parse(JSON.stringify(wanted.arguments ?? {}))
  return {
    connection: { ...common, consent: 'given' },
    // All of it is shown, as nobody can tell which argument matters.
    send: {
      ...common, catalogVersion, connectorName: cutText(name, 200), identity: settings.identity, target: `${name}: ${tool.name}`, args,
      content: JSON.stringify(args, null, 2), contentField: null,
    },
  }
}

/** Calls a tool of a connection once, as it was allowed. What it throws is for the model to read. */
export async function callTool(brain: Brain, run: RunContext, wanted: WantedTool, { id: toolCallId, leave, signal }: ToolCall): Promise<ToolResult> {
  const { connector, tool } = findTool(brain, run, wanted)
  const { store } = brain
  const startedAt = performance.now()
  // Reads the store anew each time, as hosts are added while the server runs. Comparing with the
  // set from before the call leaves those that were refused since: with a.com before and a.com,
  // b.com after, only b.com is noted.
  const blocked = (): string[] => store.connectors.get(connector.id)?.settings.blockedSites.map(({ host }) => host) ?? []
  const before = new Set(blocked())
  const note = (): string => words.blocked(blocked().filter((host) => !before.has(host)))
  const record = (reasonCode?: string): void => void store.audit.append({
    botId: run.request.bot.id, runId: run.id, kind: 'connector.called',
    detail: {
      connectorId: connector.id, toolCallId, toolName: cutText(tool.name, 80), conversationId: run.request.topicId, effectClass: tool.readOnly ? 'idempotent' : 'external',
      durationMs: Math.round(performance.now() - startedAt), ...(reasonCode && { reasonCode }), ...(run.request.cause?.groupId && { groupId: run.request.cause.groupId }),
    },
  })
  const call = (): Promise<CallToolResult> => connectorsOf(brain).use(connector.id, signal, async (client) => {
    // A server that was started for this call may have brought other tools.
    if (store.connectorTools.get(connector.id, tool.name)?.definitionDigest !== tool.definitionDigest) throw new ExecError('authorization_changed')
    return client.call(tool.name, wanted.arguments, signal)
  })
  try {
    // Reading calls go out directly. What writes goes through the leave, with errors from before
    // delivery marked as such.
    const result = tool.readOnly ? await call() : await leave.send(() => call().catch(asUnsent))
    // A result that the tool itself calls an error is no exception: it comes back as content with
    // a prefix, but is logged as failed.
    const { content } = await guardMcpOutput(resolveMcpResultContent(result), result.isError ? { prefix: 'Error: ', emptyTextFallback: 'Tool execution failed' } : {})
    record(result.isError ? 'connector_call_failed' : undefined)
    const told = note()
    return {
      content: [
        ...content.map((block) => (block.type === 'text' ? block : { type: 'image' as const, data: block.data, mediaType: block.mimeType })),
        ...(told ? [{ type: 'text' as const, text: told }] : []),
      ],
      isError: result.isError,
    }
  } catch (error) {
    // Undoes the wrapping of asUnsent, so that the checks below see the StartFault or McpCallError
    // itself. A changed definition has no cause and stays an ExecError.
    const cause = error instanceof ExecError && error.cause instanceof Error ? error.cause : error
    if (cause instanceof McpCallError && cause.delivery === 'unauthorized') connectorsOf(brain).needsSignIn(connector.id)
    record(reasonOf(cause))
    // Comes after the record, so that a cancelled call is logged too, but throws the signal's
    // reason instead of an explanation.
    signal.throwIfAborted()
    throw new Error(explain(cause, connector.name, tool.name) + note(), { cause })
  }
}

/** Told apart from what may have gone out. */
function asUnsent(error: unknown): never {
  // Deliveries 'may_have_run' and 'invalid_result' are not in the list and pass unchanged, because
  // the tool may have done its work.
  const isUnsent = error instanceof StartFault || (error instanceof McpCallError && ['not_sent', 'server_error', 'unauthorized'].includes(error.delivery))
  throw isUnsent ? new ExecError('connector_server_unavailable', undefined, { cause: error }) : error
}

function reasonOf(error: unknown): string {
  if (error instanceof StartFault) return error.code === 'auth_required' ? 'connector_auth_required' : 'connector_unavailable'
  // After the unwrapping, an ExecError here is taken to mean that the tool's definition changed.
  if (error instanceof ExecError) return 'connector_catalog_changed'
  if (error instanceof McpCallError && error.delivery === 'unauthorized') return 'connector_auth_required'
  return 'connector_call_failed'
}

function explain(error: unknown, connection: string, tool: string): string {
  if (error instanceof StartFault) return words.startFailed(connection)
  if (error instanceof ExecError) return words.notSent(tool, 'what it does has changed since it was allowed. Look at it again.')
  // An error of an unknown kind is told as if the tool may have run, so that the model doesn't
  // simply repeat a write.
  if (!(error instanceof McpCallError)) return words.mayHaveRun(tool)
  if (error.delivery === 'invalid_result') return words.invalidResult(tool)
  return error.delivery === 'may_have_run' ? words.mayHaveRun(tool) : words.notSent(tool, error.message)
}
