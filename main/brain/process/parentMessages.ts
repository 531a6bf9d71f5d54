/*
 * Sorts the owner's messages by trying one schema after another: terminal path first, then, for an
 * independent brain, wake and background requests, and last the plain controls. Requests wait for
 * the runtime and are answered by a post with the same id, while controls act at once on whatever
 * is there. A message that fits nothing is logged and dropped, but a control that throws stops the
 * brain.
 */
import { BackgroundBrainRequestSchema, type BackgroundBrainRequest } from '#contract/brain/background.ts'
import { BrainTerminalPathSchema } from '#contract/brain/bootstrap.ts'
import { BrainControlSchema, type BrainControl } from '#contract/brain/control.ts'
import { BrainWakeRequestSchema, BrainWakeResultSchema, type BrainWakeRequest } from '#contract/brain/wake.ts'
import type { RoutineControl } from '#contract/routines/power.ts'

import type { Logger } from '../../log/logger.ts'
import type { ControlSource } from './controlSource.ts'
import { followTerminal } from './environment.ts'
import type { BrainRuntime } from './runtime.types.ts'
import type { SettingsObserver } from './settingsObserver.ts'

export interface ParentMessageOptions {
  /** Only an owner of its own may put the brain to sleep and manage its preferences. */
  readonly independent: boolean
  readonly logger: Logger
  readonly controls: ControlSource<RoutineControl>
  readonly settings: SettingsObserver
  /** The runtime, as far as it has started by now. */
  readonly current: () => BrainRuntime | undefined
  /** Fails with "brain_not_ready" when the brain stops first. */
  readonly started: () => Promise<BrainRuntime>
  readonly post: (message: object) => void
  /** Aborted once the brain stops. */
  readonly signal: AbortSignal
  readonly stop: () => void
}

/** Gives the function that takes each message of the owner after the bootstrap. */
export function createParentDispatcher(options: ParentMessageOptions): (message: unknown) => void {
  const { independent, logger, controls, settings, current, started, post, signal, stop } = options

  const answerWake = async ({ id, control }: BrainWakeRequest): Promise<void> => {
    try {
      const runtime = await started()
      const result = BrainWakeResultSchema.parse(await runtime.backgroundSleep(control))
      // The wait for the runtime may end after a stop has begun, so the signal is checked again
      // right before each reply.
      if (!signal.aborted) post({ type: 'brain-wake-reply', id, ok: true, result })
    } catch {
      logger.warn('Trusted brain sleep control failed')
      if (!signal.aborted) post({ type: 'brain-wake-reply', id, ok: false })
    }
  }

  const answerBackground = async ({ id, operation, connected, preferences }: BackgroundBrainRequest): Promise<void> => {
    try {
      const runtime = await started()
      if (operation === 'client') {
        // Thrown for the catch below, so the owner gets `ok: false` under its id instead of
        // waiting for an answer.
        if (connected === undefined) throw new Error('missing_client_state')
        await runtime.desktopClient(connected)
      }
      post({ type: 'background-reply', id, ok: true, preferences: await runtime.backgroundPreferences(preferences) })
    } catch {
      logger.warn('Trusted background control failed')
      post({ type: 'background-reply', id, ok: false })
    }
  }

  const control = (message: BrainControl): void => {
    // Comes before the activity check, so that a brain whose background activity is off can still
    // be stopped.
    if (message.type === 'stop') return stop()
    // Only an explicit `false` drops the message. Before the runtime exists the left side is
    // undefined, so early controls still pass.
    if (current()?.backgroundActivity() === false) return
    switch (message.type) {
      case 'close-hint-shown':
        return settings.markCloseHint()
      case 'login-item-state':
        return settings.syncLoginItem(message.openAtLogin)
      case 'navigate':
        // Without a runtime this does nothing: an early navigation is not kept for later.
        return current()?.navigate(message.target)
      default:
        return controls.push(message)
    }
  }

  return (message) => {
    const path = BrainTerminalPathSchema.safeParse(message)
    if (path.success) {
      // The process environment follows the path now, even during the start; the runtime is told
      // once it runs.
      followTerminal(process.env, path.data.path)
      // A brain that never starts has no use for the path, and its failure is told elsewhere.
      started().then((runtime) => runtime.updateTerminalPath(path.data.path), () => {})
      return
    }
    // For a brain that isn't independent these two kinds are not looked for, and such a message
    // goes on to the control schema below.
    if (independent) {
      const wake = BrainWakeRequestSchema.safeParse(message)
      if (wake.success) return void answerWake(wake.data)
      const background = BackgroundBrainRequestSchema.safeParse(message)
      if (background.success) return void answerBackground(background.data)
    }
    const parsed = BrainControlSchema.safeParse(message)
    if (!parsed.success) return logger.warn('invalid brain control message')
    try {
      control(parsed.data)
    } catch {
      logger.error('brain control failed')
      stop()
    }
  }
}
