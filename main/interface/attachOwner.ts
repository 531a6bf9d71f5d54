/*
 * Polls the background owner until it is ready, then attaches the interface to it. Each turn of
 * the loop checks for a reported failure and the time left, relaunches if the owner has gone or is
 * retiring, and otherwise polls once and waits. A poll also tells the page of progress and can
 * extend the deadline. Ordinary failed polls are retried, while a startup failure ends the wait
 * with an error.
 */
import { STARTUP_PROGRESS_CHANNEL } from '#contract/desktop/channels.ts'
import { IndependentBackgroundStateSchema, type OwnerLifecycle, OwnerLifecycleSchema } from '#contract/wire/ownerState.ts'
import type { ShellWindow } from '#platform/shell/api.ts'

import type { StartupWake } from '../startup/startupWake.ts'
import type { LaunchTimeline } from './launchTimeline.ts'
import type { OwnerLink } from './ownerLink.ts'

export interface AttachOptions {
  link: Pick<OwnerLink, 'connection' | 'control' | 'disconnected'>
  /** Connects anew, after the owner with this pid has ended. */
  launch: (retiringPid?: number) => Promise<void>
  window: Pick<ShellWindow, 'destroyed' | 'send'>
  wake: StartupWake
  timeline: LaunchTimeline
  signal: AbortSignal
  /** The owner's own word on why it can't start, when it has sent one. */
  failure: () => string | undefined
}

const READY_MS = 30_000
/** The brain of a starting owner may have work to do first. */
const STARTING_MS = 95_000
const CEILING_MS = 600_000
const POLL_MS = 1000
const MAX_RELAUNCHES = 3

/** Waits until the owner is ready and attaches to it. False when it never was, or when the signal aborted. Fails when each owner ends. */
export async function attachOwner({ link, launch, window, wake, timeline, signal, failure }: AttachOptions): Promise<boolean> {
  // Set once for the whole call. After it signs of progress no longer extend the wait, though a
  // relaunch still starts a new one.
  const ceiling = performance.now() + CEILING_MS
  let armedAt = performance.now()
  let lifecycle: OwnerLifecycle | undefined
  let lastProgress = ''
  let lastBeat: string | undefined

  const isRetiring = (): boolean => lifecycle === 'stopping' || lifecycle === 'stopped'
  // The count lives in the timeline, so calls that share one also share the limit.
  const mustRelaunch = (): boolean => (link.disconnected || isRetiring()) && timeline.counts.relaunches < MAX_RELAUNCHES

  async function poll(remaining: number): Promise<boolean> {
    timeline.counts.statePolls += 1
    const answer = await link.control({ type: 'state' }, AbortSignal.any([signal, AbortSignal.timeout(remaining)]))
    const state = IndependentBackgroundStateSchema.parse(answer)
    if (signal.aborted) return false
    if (state.startupFailure !== undefined) throw new StartupFailure(state.startupFailure)
    const phase = state.startupPhase ?? null
    const progress = JSON.stringify({ lifecycle: state.lifecycle, phase })
    // Sent only when lifecycle or phase differs from the last poll, so the page isn't told the
    // same thing every second.
    if (progress !== lastProgress && !window.destroyed) window.send(STARTUP_PROGRESS_CHANNEL, { lifecycle: state.lifecycle, phase })
    lastProgress = progress
    // Only a changed value counts as progress. An owner that is stuck keeps repeating the old one
    // and runs out of time.
    if (state.startupProgressAt !== undefined && state.startupProgressAt !== lastBeat) {
      lastBeat = state.startupProgressAt
      if (performance.now() < ceiling) {
        armedAt = performance.now()
        timeline.counts.progressExtensions += 1
      }
    }
    lifecycle = OwnerLifecycleSchema.parse(state.lifecycle)
    timeline.lifecycle(lifecycle)
    if (lifecycle !== 'ready') return false
    timeline.progress('attach_requested')
    // Not tied to the signal, only to the time left. If it fails, the loop polls again and makes
    // another attempt.
    await link.control({ type: 'attach' }, AbortSignal.timeout(remaining))
    timeline.progress('attach_received')
    return true
  }

  while (!signal.aborted) {
    const reason = failure()
    if (reason !== undefined) throw new Error(reason)
    // Counted from the last start or sign of progress. Forty seconds after it, a starting owner
    // has 55 seconds left, while one in another state is ten seconds over and the wait ends with
    // false.
    const remaining = Math.ceil(armedAt + (lifecycle === 'starting' ? STARTING_MS : READY_MS) - performance.now())
    if (remaining <= 0) return false
    if (mustRelaunch()) {
      timeline.counts.relaunches += 1
      // The pid is passed only for an owner that said it was retiring. A rejection here is not
      // retried and ends the wait.
      await launch(isRetiring() ? link.connection.descriptor.pid : undefined)
      // Forgets the old owner's state, which would otherwise call for another relaunch at once.
      lifecycle = undefined
      armedAt = performance.now()
      continue
    }
    // Reached only when the relaunches are used up.
    if (link.disconnected) throw new Error('background_owner_exited')
    try {
      if (await poll(remaining)) return true
    } catch (error) {
      // Any other failed poll is tried again.
      if (error instanceof StartupFailure) throw error
    }
    // Never waits past the deadline, and not at all when a relaunch is due. A rejected wait is
    // ignored because the loop tests the signal itself.
    if (!signal.aborted && !mustRelaunch()) await wake.wait(Math.min(POLL_MS, remaining), signal).catch(() => {})
  }
  return false
}

/**
 * A type of its own, so the loop can tell the owner's final word from a poll that merely failed.
 */
class StartupFailure extends Error {}
