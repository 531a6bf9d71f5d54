import type { BackgroundStatus } from '#contract/wire/status.ts'

/** Where the interface client stands between its start and its exit. */
export interface ClientState {
  /** How the brain is for this window, whose way to it may be lost too. */
  status: BackgroundStatus['state']
  attached: boolean
  /** The page's channels are served. */
  initialized: boolean
  quitting: boolean
  /** The owner is to end with this process, whatever its exit behaviour. */
  explicitStop: boolean
  relaunchAfterExit: boolean
}
