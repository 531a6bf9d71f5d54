import type { UiNavigation } from '#contract/app/navigation.ts'
import type { BackgroundState, RoutineControl } from '#contract/routines/power.ts'
import type { LiveActivityItem } from '#contract/runtime/liveActivity.ts'
import type { Settings } from '#contract/settings/settings.ts'
import type { BackgroundPreferences } from '#contract/wire/preferences.ts'
import type { BrainStatus, TerminalStartupReason } from '#contract/wire/status.ts'
import type { Event } from '#platform/base/event.ts'
import type { ShellChild } from '#platform/shell/api.ts'

import type { PrelaunchedBrain } from '../brain/process/fork.ts'
import type { HostSurroundings } from './host.ts'
import type { MainPeer } from './launchPorts.ts'
import type { BrainWakeBridge } from './supervision/brainWakeBridge.ts'

export interface BrainHostOptions extends HostSurroundings {
  /** The data folder as the person chose it. */
  readonly dataDirDisplayPath?: string

  /** Started early; the first launch takes it. */
  readonly prelaunchedBrain?: PrelaunchedBrain
  /** The interfaces' requests, answers and events. */
  readonly business: { post(message: unknown): void; readonly onMessage: Event<unknown> }
  /** Once aborted, no brain starts any more. */
  readonly bootstrapSignal: AbortSignal

  /** The brain may touch the data folder only after this has succeeded. */
  readonly beforeBootstrap?: (pid: number) => Promise<void>
  readonly onChild?: (child: ShellChild) => void
  /** `reason` says why no start can succeed. */
  readonly onStatus?: (state: BrainStatus, reason?: TerminalStartupReason) => void
  readonly onReady?: () => void
  readonly onStartupProgress?: (phase: string) => void
  readonly onSettings?: (settings: Settings) => void
  /** Something else may wait for the person, or there is a brain that can tell. */
  readonly onInbox?: () => void
  /** How many runs go on; none while no brain is ready. */
  readonly onActiveRuns?: (count: number) => void
  /** What the Bots do; nothing while no brain is ready. */
  readonly onLiveActivity?: (items: readonly LiveActivityItem[]) => void
}

/** The owner's hold on its brain, from its first launch until `stop`. */
export interface BrainHost {
  /** Whether the brain may sleep, and the sleeping and waking themselves. */
  readonly backgroundSleep: BrainWakeBridge
  /** For the owner's own questions, of which the brain takes few. Fails with "brain_disconnected" while there is none. */
  requirePeer(): MainPeer
  /** Tells the brain whether an interface is attached. */
  desktopClient(connected: boolean): Promise<BackgroundPreferences>
  /** Reads the preferences that the brain keeps for the owner, or replaces them. */
  preferences(preferences?: BackgroundPreferences): Promise<BackgroundPreferences>
  /** Hands a signal to the routines, now or when the brain is ready. */
  control(control: RoutineControl): void
  backgroundState(): BackgroundState
  /** Refuses, or gives the step that replaces the brain. */
  requestRestart(): () => void
  /** Makes the pages show a place, now or when the brain is ready. */
  navigate(target: UiNavigation): void
  /** Fails with "Brain exit unconfirmed" when the child may still run. */
  stop(): Promise<void>
}
