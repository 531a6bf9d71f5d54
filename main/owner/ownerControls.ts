import type { UiNavigation } from '#contract/app/navigation.ts'
import type { BackgroundState } from '#contract/routines/power.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { BackgroundControl } from '#contract/wire/control.ts'
import type { BackgroundPreferencesPatch } from '#contract/wire/preferences.ts'
import type { SerialQueue } from '#platform/base/serialQueue.ts'
import { sleep } from '#platform/base/wait.ts'

import type { BrainHost } from '../host/brainHost.types.ts'
import type { ControlClient } from './server/client.ts'

/** What the controls steer, as the owner puts it together. */
export interface ControlledOwner {
  /** Aborts when the owner is asked to stop. */
  readonly signal: AbortSignal
  /** Controls that change the owner run one after the other here. */
  readonly inOrder: SerialQueue
  readonly brain: BrainHost | undefined
  /** Fails with the reason while the brain can't work. */
  requireBrain: () => BrainHost
  state: () => unknown
  /** A client wants to know how the owner is; resolves when the state is fit to be told. */
  polled: () => Promise<void>
  attach: (client: ControlClient) => Promise<void>
  detach: (client: ControlClient, stop: boolean) => Promise<void>
  focus: (client: ControlClient, at: string) => void
  blur: (client: ControlClient) => void
  uiReady: (brain: BrainHost) => void
  changePreferences: (patch: BackgroundPreferencesPatch, brain: BrainHost) => Promise<void>
  stopService: () => void
}

const RESTART_DELAY_MS = 25
const REQUESTED = { status: 'requested' } as const

/** Answers what clients ask of the owner itself. */
export async function answerControl(owner: ControlledOwner, client: ControlClient, control: BackgroundControl): Promise<unknown> {
  switch (control.type) {
    case 'state':
      await owner.polled()
      return owner.state()
    case 'brain-state':
      return owner.brain?.backgroundState() ?? withoutBrain()
    case 'restart-brain':
      restartBrain(owner)
      return REQUESTED
    case 'stop-service':
      owner.stopService()
      return REQUESTED
    default:
      return owner.inOrder(() => answerInOrder(owner, client, control))
  }
}

async function answerInOrder(owner: ControlledOwner, client: ControlClient, control: BackgroundControl): Promise<unknown> {
  if (owner.signal.aborted) throw new RpcError(RpcErrorCodes.closed, 'background_stopping')
  switch (control.type) {
    case 'detach':
      await owner.detach(client, control.stop ?? false)
      return owner.state()
    case 'blur':
      owner.blur(client)
      return null
    case 'provider-import-dismiss':
      return null
  }
  const brain = owner.requireBrain()
  switch (control.type) {
    case 'attach':
      await owner.attach(client)
      return owner.state()
    case 'focus':
      owner.focus(client, control.at)
      return null
    case 'ui-ready':
      owner.uiReady(brain)
      return null
    case 'navigate':
      brain.navigate(withoutReview(control.target))
      return null
    case 'preferences':
      await owner.changePreferences(control.patch, brain)
      return owner.state()
    default:
      throw new RpcError(RpcErrorCodes.unsupported, 'background_control_unsupported')
  }
}

/** A brain that has given up can be brought back too, so nothing but the brain's host decides. */
function restartBrain({ brain, signal }: ControlledOwner): void {
  if (signal.aborted || !brain) throw new RpcError(RpcErrorCodes.closed, 'background_not_ready')
  const restart = brain.requestRestart()
  // A stop that comes first makes it pointless.
  sleep(RESTART_DELAY_MS, signal).then(restart, () => {})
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
