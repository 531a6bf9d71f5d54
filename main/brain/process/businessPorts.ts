import * as z from 'zod'

import { RpcErrorCodes } from '#contract/rpc/errors.ts'
import { requestIdSchema, requestSchema, type RequestId, type RpcMessage } from '#contract/rpc/frames.ts'
import type { RpcPort } from '#contract/rpc/port.ts'

import type { RequestSource } from './runtime.types.ts'

type SourceName = 'renderer' | 'main' | 'acp'

interface Source {
  readonly port: RpcPort
  readonly origin: RequestSource
  /** What it may call; a request that expects no answer may be refused altogether. */
  allows(method: string, notification: boolean): boolean
  wants(event: string): boolean
}

/** Calls by which the owner stages an import that a link started; nobody else may claim that the person asked for one. */
const ownerOnlyMethods = new Set(['providerImport.stage', 'providerImport.resolve'])

const ownerMethods = new Set([
  ...ownerOnlyMethods,
  'routines.pauseAll', 'routines.resumeAll', 'credentials.takeoverAccounts', 'credentials.fillForTakeover', 'browser.takeover',
  'settings.get', 'diagnostics.snapshot', 'bots.list', 'inbox.counts', 'browserExtension.fallback', 'browserExtension.record',
])
const ownerEvents = new Set([
  'settings.changed', 'credentials.changed', 'bots.changed', 'inbox.changed', 'runtime.activeRuns', 'runtime.liveActivity',
])

const acpMethods = new Set([
  'bots.list', 'settings.get', 'workplaces.pick', 'topics.create', 'topics.acp.attach', 'topics.workplace.update', 'topics.archive',
  'conversations.yolo.set', 'autoCheck.conversation.set', 'models.list', 'providers.list', 'bots.update', 'chat.send', 'chat.abort',
  'approvals.resolve', 'plugins.previewImport', 'plugins.import', 'plugins.cancelPreview',
])
const acpEvents = new Set(['chat.delta', 'chat.tool', 'chat.done', 'chat.error', 'approval.requested', 'approval.resolved'])

const ROUTE = 'desktop:'
const routeSchema = z.tuple([z.enum(['renderer', 'main', 'acp']), requestIdSchema])

/**
 * Joins the interface, the owner and the editors' agent into the one port that the runtime serves. Each answer goes back
 * to the source that asked, each event to those that want it; `runAs` runs the handling of a request under its origin.
 */
export function businessPorts(
  renderer: RpcPort,
  main: RpcPort,
  acp: RpcPort | undefined,
  runAs: (origin: RequestSource, action: () => void) => void = (_, action) => action(),
): RpcPort {
  const sources = new Map<SourceName, Source>([
    ['renderer', {
      port: renderer,
      origin: undefined,
      allows: (method) => !ownerOnlyMethods.has(method),
      wants: () => true,
    }],
    ['main', {
      port: main,
      origin: 'desktop-main',
      allows: (method) => ownerMethods.has(method),
      wants: (event) => ownerEvents.has(event),
    }],
  ])
  if (acp) {
    sources.set('acp', {
      port: acp,
      origin: 'acp',
      allows: (method, notification) => !notification && acpMethods.has(method),
      wants: (event) => acpEvents.has(event),
    })
  }

  return {
    post(message) {
      if (message.id === undefined) {
        if (!('method' in message)) return
        for (const source of sources.values()) if (source.wants(message.method)) source.port.post(message)
        return
      }
      const route = readRoute(message.id)
      if (route) sources.get(route[0])?.port.post({ ...message, id: route[1] })
    },
    onMessage(listener) {
      const unsubscribe = [...sources].map(([name, source]) =>
        source.port.onMessage((message) => runAs(source.origin, () => {
          const request = admit(source, message)
          if (request) listener(request.id === undefined ? request : { ...request, id: writeRoute(name, request.id) })
        })),
      )
      return () => unsubscribe.forEach((end) => end())
    },
  }
}

/** The request when the source may make it; else it has its answer. */
function admit(source: Source, message: unknown): z.infer<typeof requestSchema> | undefined {
  const parsed = requestSchema.safeParse(message)
  if (!parsed.success) {
    source.port.post(refusal(null, RpcErrorCodes.invalidRequest, 'invalid_desktop_request'))
    return undefined
  }
  const { method, id } = parsed.data
  if (source.allows(method, id === undefined)) return parsed.data
  if (id !== undefined) source.port.post(refusal(id, RpcErrorCodes.methodNotFound, 'desktop_method_unavailable'))
  return undefined
}

const refusal = (id: RequestId, code: number, message: string): RpcMessage => ({ jsonrpc: '2.0', id, error: { code, message } })

const writeRoute = (name: SourceName, id: RequestId): string => `${ROUTE}${JSON.stringify([name, id])}`

function readRoute(id: RequestId): z.infer<typeof routeSchema> | undefined {
  if (typeof id !== 'string' || !id.startsWith(ROUTE)) return undefined
  try {
    return routeSchema.safeParse(JSON.parse(id.slice(ROUTE.length))).data
  } catch {
    return undefined
  }
}
