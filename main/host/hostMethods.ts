import { HostMethods } from '#contract/host/methods.ts'
import type { BackgroundState, KeepAwakeLease, KeepAwakeRequest, KeepAwakeStatus, PowerSupply } from '#contract/routines/power.ts'
import type { TrayUpdate } from '#contract/routines/tray.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import type { RpcPort } from '#contract/rpc/port.ts'
import type { HandlerContext } from '#contract/rpc/requests.ts'
import type { Name, Params, ResultInput } from '#contract/rpc/tables.ts'

import type { Logger } from '../log/logger.ts'
import type { Redactor } from '../log/redactor.ts'
import type { HostCapabilities } from './capabilities/capabilities.ts'
import type { EnvReader } from './secrets/envReader.ts'
import { secretStorageReason, secureStorageError } from './secrets/secretStorageReason.ts'
import type { SecureStorage } from './secrets/secureStorage.ts'
import { createStorageProbe } from './secrets/storageProbe.ts'

const TRACED_CALLS = 3
const SLOW_MS = 1_000
const SECRETS = 'host.secrets.'

export interface HostServices {
  readonly logger: Logger
  readonly redactor: Redactor
  readonly storage: SecureStorage
  readonly env: EnvReader
  readonly capabilities: HostCapabilities
  readonly routines: {
    keepAwake(request: KeepAwakeRequest): KeepAwakeLease
    updateTray(update: TrayUpdate): void
    backgroundState(): BackgroundState
  }
  remoteKeepAwake(enabled: boolean): KeepAwakeStatus
  /** Nothing where the system can't tell. */
  memoryDreamActivity(): { idleSeconds: number; supply: PowerSupply } | undefined
  setLoginItem(openAtLogin: boolean): Promise<void>
  /** Told when the first request starts and when the last one has ended. */
  onBusyChange(busy: boolean): void
}

type Action<Method extends Name<HostMethods>> = (
  params: Params<HostMethods, Method>,
  context: HandlerContext,
) => ResultInput<HostMethods, Method> | Promise<ResultInput<HostMethods, Method>>

/** Serves one launch of the brain with what only the owner can do. */
export function registerHostRpc(port: RpcPort, services: HostServices): { dispose(): void } {
  const { logger, redactor, storage, env, capabilities, routines } = services
  const peer = createPeer(port, {
    methods: HostMethods,
    events: {},
    onError({ method, stage, issues = [] }) {
      if (stage !== 'handler') logger.error({ module: 'host', event: 'rpc_validation_failed', method, stage, issues })
    },
  })
  const calls = new Map<string, number>()
  let running = 0
  let sequence = 0

  /** Each method's first calls are timed in the log, later ones only when they are slow. */
  const serve = <Method extends Name<HostMethods>>(method: Method, action: Action<Method>): void => {
    peer.handle(method, async (params, context) => {
      const start = performance.now()
      const requestId = ++sequence
      const count = (calls.get(method) ?? 0) + 1
      calls.set(method, count)
      const elapsed = (): number => Math.round(performance.now() - start)
      const trace = (stage: string): void =>
        logger.info({ module: 'host', event: 'rpc_timing', method, requestId, stage, durationMs: elapsed() })
      const traced = count <= TRACED_CALLS
      if (traced) trace('started')
      if (++running === 1) services.onBusyChange(true)
      try {
        const result = await action(params, context)
        if (traced) trace('action_finished')
        return result
      } catch (error) {
        throw reported(method, error, logger)
      } finally {
        if (traced || elapsed() >= SLOW_MS) trace('finished')
        if (--running === 0) services.onBusyChange(false)
      }
    })
  }

  const isStorageAvailable = createStorageProbe(storage, logger)
  const requireStorage = async (): Promise<void> => {
    if (!await isStorageAvailable()) throw secureStorageError('secrets_unavailable')
  }

  serve('host.secrets.isAvailable', isStorageAvailable)
  serve('host.secrets.encrypt', async ({ plain }) => {
    // Known to the log before anything can fail and be reported.
    redactor.add(plain)
    await requireStorage()
    return new Uint8Array(await storage.encryptStringAsync(plain))
  })
  serve('host.secrets.decrypt', async ({ cipher }) => {
    await requireStorage()
    const { result } = await storage.decryptStringAsync(cipher)
    redactor.add(result)
    return result
  })
  serve('host.env.detect', () => env.detect())
  serve('host.env.read', ({ name }) => env.read(name) ?? null)

  serve('host.pickFolder', (params) => capabilities.pickFolder(params))
  serve('host.pickFile', (params) => capabilities.pickFile(params))
  serve('host.skills.pickFile', () => capabilities.pickSkillFile())
  serve('host.skills.takeDrop', (params) => capabilities.takeSkillDrop(params))
  serve('host.openPath', async (params) => {
    await capabilities.openPath(params)
    return null
  })
  serve('host.revealPath', async (params) => {
    await capabilities.revealPath(params)
    return null
  })
  serve('host.openExternal', async (params) => {
    await capabilities.openExternal(params)
    return null
  })
  serve('host.notify', (params) => capabilities.notify(params))

  serve('host.keepAwake', (request) => routines.keepAwake(request))
  serve('host.backgroundState', () => routines.backgroundState())
  serve('tray.update', (update) => {
    routines.updateTray(update)
    return null
  })
  serve('host.remote.keepAwake', ({ enabled }) => services.remoteKeepAwake(enabled))
  serve('host.memoryDreamActivity', () => services.memoryDreamActivity() ?? null)
  serve('host.setLoginItem', async ({ openAtLogin }) => {
    await services.setLoginItem(openAtLogin)
    logger.info(`audit host.setLoginItem openAtLogin=${openAtLogin}`)
    return null
  })

  return peer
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
