import { hostAreas } from '#contract/host/areas.generated.ts'
import { HostMethods } from '#contract/host/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import type { RpcPort } from '#contract/rpc/port.ts'
import type { Handler, HandlerContext } from '#contract/rpc/requests.ts'
import { isNameOf, type Name } from '#contract/rpc/tables.ts'

import type { Logger } from '../log/logger.ts'
import type { BrainLaunch, Host } from './host.ts'
import { services } from './registry.generated.ts'
import { secretStorageReason } from './secrets/secretStorageReason.ts'

const TRACED_CALLS = 3
const SLOW_MS = 1_000
const SECRETS = 'host.secrets.'

export interface HostCaller extends Pick<BrainLaunch, 'epoch' | 'ended'> {
  /** Told when the first request starts and when the last one has ended. */
  onBusyChange(busy: boolean): void
}

type Answers = { readonly [Method in Name<HostMethods>]?: Handler<HostMethods, Method> }

/** Serves one launch of the brain with what only the owner can do. A service is loaded when it is first asked for. */
export function registerHostRpc(port: RpcPort, host: Host, caller: HostCaller): { dispose(): void } {
  const { logger } = host
  const { epoch, ended } = caller
  const peer = createPeer(port, {
    methods: HostMethods,
    events: {},
    onError({ method, stage, issues = [] }) {
      if (stage !== 'handler') logger.error({ module: 'host', event: 'rpc_validation_failed', method, stage, issues })
    },
  })
  const launch: BrainLaunch = { epoch, ended, brain: peer }
  const traced = tracer(logger, caller)

  const serve = <Method extends Name<HostMethods>>(method: Method, answers: () => Promise<Answers>): void => {
    peer.handle(method, (params, context: HandlerContext) =>
      traced(method, async () => {
        const answer = (await answers())[method]
        if (!answer) throw new RpcError(RpcErrorCodes.methodNotFound, 'Method not found')
        return answer(params, context)
      }),
    )
  }
  for (const [area, load] of Object.entries(services)) {
    let loaded: Promise<Answers> | undefined
    const answers = (): Promise<Answers> => (loaded ??= load().then((create) => create(host, launch)))
    if (!isNameOf(hostAreas, area)) continue
    for (const method of Object.keys(hostAreas[area])) if (isNameOf(HostMethods, method)) serve(method, answers)
  }
  return peer
}

/** Each method's first calls are timed in the log, later ones only when they are slow. */
function tracer(logger: Logger, caller: HostCaller) {
  const calls = new Map<string, number>()
  let running = 0
  let sequence = 0
  return async <Result>(method: string, action: () => Promise<Result>): Promise<Result> => {
    const start = performance.now()
    const requestId = ++sequence
    const count = (calls.get(method) ?? 0) + 1
    calls.set(method, count)
    const elapsed = (): number => Math.round(performance.now() - start)
    const trace = (stage: string): void =>
      logger.info({ module: 'host', event: 'rpc_timing', method, requestId, stage, durationMs: elapsed() })
    const traced = count <= TRACED_CALLS
    if (traced) trace('started')
    if (++running === 1) caller.onBusyChange(true)
    try {
      const result = await action()
      if (traced) trace('action_finished')
      return result
    } catch (error) {
      throw reported(method, error, logger)
    } finally {
      if (traced || elapsed() >= SLOW_MS) trace('finished')
      if (--running === 0) caller.onBusyChange(false)
    }
  }
}

/** Logs a failure without its message, which may hold anything, and gives what the brain may learn of it. */
function reported(method: string, error: unknown, logger: Logger): unknown {
  const secret = method.startsWith(SECRETS)
  if (error instanceof RpcError) {
    logger.warn(`host RPC ${method} code=${error.code}${secret ? ` reason=${secretStorageReason(error)}` : ''}`)
    return error
  }
  logger.error(`host RPC ${method} error=${error instanceof Error ? error.name : typeof error}`)
  return secret ? new RpcError(RpcErrorCodes.secretsUnavailable, 'secrets_unavailable') : error
}

type None<Nothing extends never> = Nothing

/** The type check stops here when a folder serves an area that the contract doesn't have. */
export type EveryServiceHasItsTable = None<Exclude<keyof typeof services, keyof typeof hostAreas>>
