import type { UiNavigation } from '#contract/app/navigation.ts'
import type { BrainBootstrap } from '#contract/brain/bootstrap.ts'
import type { BrainWakeControl, BrainWakeResult } from '#contract/brain/wake.ts'
import type { RpcPort } from '#contract/rpc/port.ts'
import type { BackgroundPreferences } from '#contract/wire/preferences.ts'

import type { Logger } from '../../log/logger.ts'
import type { NamedRedactor } from '../../log/namedRedaction.ts'
import type { BrainHost } from './hostClient.ts'

/** The face of `main/brain/runtime.ts`, which the process loads while it waits for its owner. */
export interface RuntimeModule {
  startDesktopBrain(input: RuntimeInput): Promise<BrainRuntime>
}

/** Where a business request comes from; absent for the interface and for the brain's own work. */
export type RequestSource = 'desktop-main' | 'acp' | undefined

export interface RuntimeInput extends Omit<BrainBootstrap, 'independent'> {
  readonly includeLocalGmail?: true
  /** Whether an interface is attached from the start. */
  readonly interactiveAttached: boolean
  /** Business requests come in here; answers and events go out. */
  readonly port: RpcPort
  readonly host: BrainHost
  readonly logger: Logger
  /** The logger's own: a secret that it learns is masked in the log, too. */
  readonly redactor: NamedRedactor
  /** Aborts when the brain is told to stop while it still starts. */
  readonly signal: AbortSignal
  /** The origin of the request whose handling runs now. */
  readonly requestSource: () => RequestSource
  /** Names the phase that the start has reached: a brain that reports none for 15 s and computes nothing is killed. */
  readonly startupProgress: (phase: string) => void
  /** True while no routine control waits or is being handled. */
  readonly backgroundControlIdle: () => boolean
}

/** What `startDesktopBrain` gives. It fails with a `TerminalStartupReason` as its message when another try can't help. */
export interface BrainRuntime {
  updateTerminalPath(path: readonly string[]): void
  backgroundSleep(control: BrainWakeControl): Promise<BrainWakeResult>
  /** An interface has come, or the last one has gone. */
  desktopClient(connected: boolean): Promise<void>
  /** Takes new preferences when given; answers those in force. */
  backgroundPreferences(preferences?: BackgroundPreferences): Promise<BackgroundPreferences>
  /** While false, the owner's signals for routines are dropped. */
  backgroundActivity(): boolean
  /** Makes the pages show a place. */
  navigate(target: UiNavigation): void
  /** For how long nothing has been going on. */
  quietForMs(): number
  markPhase(name: string): void
  stop(): Promise<void>
}
