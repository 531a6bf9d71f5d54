import type { UiNavigation } from '#contract/app/navigation.ts'
import type { BackgroundState } from '#contract/routines/power.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { BackgroundControl } from '#contract/wire/control.ts'
import type { IndependentBackgroundState } from '#contract/wire/ownerState.ts'
import type { SerialQueue } from '#platform/base/serialQueue.ts'
import { sleep } from '#platform/base/wait.ts'

import type { BrainHost } from '../host/brainHost.types.ts'
import type { RoutineHost } from '../host/power/routineHost.ts'
import type { BrainCycle } from './brainCycle.ts'
import type { OwnerClients } from './ownerClients.ts'
import type { OwnerDesktop } from './ownerDesktop.ts'
import type { OwnerPreferences } from './ownerPreferences.ts'
import type { OwnerState } from './ownerState.ts'
import type { ProviderImportReview } from './providerImportReview.ts'
import type { ControlClient } from './server/client.ts'
import type { BackgroundServer } from './server/server.ts'
import type { StandbyOwner, WakeReason } from './standby/standbyOwner.ts'
import type { UpdateProxy } from './updateProxy.ts'

/** The parts of the owner that its clients steer. */
export interface ControlledOwner {
  /** Aborts when the owner is asked to stop. */
  readonly signal: AbortSignal
  /** Controls that change the owner run one after the other here. */
  readonly inOrder: SerialQueue
  readonly state: OwnerState
  readonly cycle: BrainCycle
  readonly clients: OwnerClients
  readonly desktop: OwnerDesktop
  readonly preferences: OwnerPreferences
  readonly providerImport: ProviderImportReview
  readonly updateProxy: UpdateProxy
  readonly routines: RoutineHost
  readonly server: Pick<BackgroundServer, 'broadcast'>
  readonly standby: Pick<StandbyOwner, 'phase'> | undefined
  /** Brings back a brain that was put to sleep. */
  wake: (reason: WakeReason) => Promise<void>
  stopService: () => void
}

const RESTART_DELAY_MS = 25
const DIAGNOSTICS_MS = 5000
const REQUESTED = { status: 'requested' } as const
/** Answered also while no brain is there. */
const BRAINLESS: ReadonlySet<BackgroundControl['type']> = new Set(['detach', 'blur', 'provider-import-dismiss'])

/** Answers what clients ask of the owner itself. */
export async function answerControl(owner: ControlledOwner, client: ControlClient, control: BackgroundControl): Promise<unknown> {
  switch (control.type) {
    case 'state':
      await refreshState(owner)
      return record(owner)
    case 'brain-state':
      return owner.cycle.host?.backgroundState() ?? withoutBrain()
    case 'diagnostics':
      return requireBrain(owner).requirePeer().call('diagnostics.snapshot', undefined, { timeoutMs: DIAGNOSTICS_MS })
    case 'restart-brain':
      return restartBrain(owner)
    case 'stop-service':
      owner.stopService()
      return REQUESTED
    default: {
      const awake = BRAINLESS.has(control.type) ? undefined : owner.wake('gui')
      // Told to the one who waits for it, in its turn.
      awake?.catch(() => {})
      return owner.inOrder(async () => {
        await awake
        return answerInOrder(owner, client, control)
      })
    }
  }
}

async function answerInOrder(owner: ControlledOwner, client: ControlClient, control: BackgroundControl): Promise<unknown> {
  if (owner.signal.aborted) throw new RpcError(RpcErrorCodes.closed, 'background_stopping')
  switch (control.type) {
    case 'detach':
      owner.providerImport.dismiss(client.id)
      await owner.clients.detach(client, control.stop ?? false)
      return record(owner)
    case 'blur':
      owner.clients.blur(client.id)
      return null
    case 'provider-import':
      owner.providerImport.offer(control.intent, client.id)
      return null
    case 'provider-import-dismiss':
      owner.providerImport.dismiss(client.id)
      return null
  }
  const brain = requireBrain(owner)
  switch (control.type) {
    case 'attach':
      await owner.cycle.desktopClient(true, () => owner.clients.attach(client))
      // The client counts as attached once it has its answer.
      setImmediate(() => owner.updateProxy.tell())
      if (owner.desktop.settings) owner.server.broadcast({ kind: 'settings', settings: owner.desktop.settings })
      return record(owner)
    case 'focus':
      owner.clients.focus(client.id)
      owner.routines.focused(control.at)
      return null
    case 'ui-ready': {
      const target = owner.desktop.takeNavigation()
      if (target) brain.navigate(target)
      // Not awaited: what others ask meanwhile would wait for the brain, too.
      void owner.providerImport.present(client.id, brain)
      return null
    }
    case 'navigate':
      brain.navigate(withoutReview(control.target))
      return null
    case 'preferences':
      await owner.preferences.change(control.patch, brain)
      return record(owner)
    case 'island-open':
      // Only what a live island shows can be opened, and no client presents one yet.
      return null
    case 'provider-import-decide':
      return owner.providerImport.resolve(client.id, control.decision)
    default:
      throw new RpcError(RpcErrorCodes.unsupported, 'background_control_unsupported')
  }
}

const record = ({ state, clients }: ControlledOwner): IndependentBackgroundState => state.record(clients.attached)

async function refreshState({ state, clients, preferences }: ControlledOwner): Promise<void> {
  clients.polled()
  if (state.lifecycle !== 'ready') return
  const refreshed = preferences.refresh()
  // Who is about to attach only wants to know whether that is possible.
  if (clients.attached > 0) await refreshed
}

function requireBrain({ cycle, state: { lifecycle, startupFailure } }: ControlledOwner): BrainHost {
  if (!cycle.host || lifecycle !== 'ready') throw new RpcError(RpcErrorCodes.closed, startupFailure ?? 'background_not_ready')
  return cycle.host
}

/** A brain that has given up can be brought back too, so nothing but the brain's host decides. */
async function restartBrain({ cycle, signal, standby, wake }: ControlledOwner): Promise<typeof REQUESTED> {
  if (standby && ['standby', 'waking', 'unavailable'].includes(standby.phase)) {
    // The one that comes then is a fresh one.
    await wake('host')
    return REQUESTED
  }
  if (signal.aborted || !cycle.host) throw new RpcError(RpcErrorCodes.closed, 'background_not_ready')
  const restart = cycle.host.requestRestart()
  // A stop that comes first makes it pointless.
  sleep(RESTART_DELAY_MS, signal).then(restart, () => {})
  return REQUESTED
}

/** That view comes only with a review that the owner itself has begun. */
function withoutReview(target: UiNavigation): UiNavigation {
  if ('view' in target && target.view === 'provider-import') throw new RpcError(RpcErrorCodes.invalidParams, 'desktop_method_unavailable')
  return target
}

const withoutBrain = (): BackgroundState => ({
  state: 'stopped',
  startedAt: null,
  uptimeMs: 0,
  restartCount: 0,
  at: new Date().toISOString(),
})
