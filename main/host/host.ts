import type { BotNavigation } from '#contract/app/navigation.ts'
import type { BrainControl } from '#contract/brain/control.ts'
import type { GuiHostMethods } from '#contract/host/gui.ts'
import type { HostAreas, HostMethods } from '#contract/host/methods.ts'
import type { BackgroundState } from '#contract/routines/power.ts'
import type { CallOptions } from '#contract/rpc/calls.ts'
import type { Peer } from '#contract/rpc/peer.ts'
import type { Handler } from '#contract/rpc/requests.ts'
import type { MethodTable, Name, ParamsInput, Result } from '#contract/rpc/tables.ts'
import type { Event } from '#platform/base/event.ts'
import type { Shell } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'
import type { Redactor } from '../log/redactor.ts'
import type { MainPeer } from './launchPorts.ts'
import type { RoutineHost } from './power/routineHost.ts'
import type { SecureStorage } from './secrets/secureStorage.ts'

/** Calls the attached interface; fails with "gui_offline" when there is none. */
export type GuiCall = <Method extends Name<typeof GuiHostMethods>>(
  method: Method,
  params: ParamsInput<typeof GuiHostMethods, Method>,
  options?: CallOptions,
) => Promise<Result<typeof GuiHostMethods, Method>>

/** What the owner gives to its services; it outlives them all. */
export interface HostSurroundings {
  readonly shell: Shell
  readonly dataDir: string
  readonly resourcesDir: string
  /** The folder of the programs' entry modules. */
  readonly outputDir: string
  readonly version: string
  readonly dev: boolean
  /** The environment that the owner started with. */
  readonly originalEnv: NodeJS.ProcessEnv
  readonly logger: Logger
  readonly redactor: Redactor
  readonly storage: SecureStorage
  readonly routines: RoutineHost
  readonly gui: GuiCall
  /** Which proxy the application's own updates go through; null: the system's. */
  readonly setUpdateProxy: (url: string | null) => void
  /** Whether the person looks at the interface already. */
  readonly foreground: () => boolean
  readonly focusBot: (target: BotNavigation) => void
}

/** What every service can reach. */
export interface Host extends HostSurroundings {
  /** Aborts with "host_closed" when the services end. */
  readonly closing: AbortSignal
  /** Each time that a brain can be talked to. */
  readonly onReady: Event<void>
  /** Only a brain that is ready hears it. */
  tell(control: BrainControl): void
  /** For questions to the brain. Fails with "brain_disconnected" while there is none. */
  requirePeer(): MainPeer
  backgroundState(): BackgroundState
  /** Work that the owner's stop has to wait for, called when no brain runs any more. */
  onStop(finish: () => unknown): void
}

/** The brain that asks: a service's answers are made anew for each launch of it. */
export interface BrainLaunch {
  /** Its number among all launches: later ones make its claims void. */
  readonly epoch: number
  /** Aborts as soon as this brain can claim nothing any more. */
  readonly ended: AbortSignal
  /** The few questions that go the other way. */
  readonly brain: Pick<Peer<HostMethods, Record<never, never>>, 'call'>
}

type Answers<Table extends MethodTable> = { readonly [Method in Name<Table>]: Handler<Table, Method> }

/** The answers to one area of the contract's host methods, as the folder of that name exports them from its `index.ts`. */
export const answerHost = <Area extends keyof HostAreas>(
  create: (host: Host, launch: BrainLaunch) => Answers<HostAreas[Area]>,
): typeof create => create

/** A part of the owner that exists once, whichever brain asks: made when it is first needed. */
export function defineHostService<Service extends object>(create: (host: Host) => Service): (host: Host) => Service {
  const made = new WeakMap<Host, Service>()
  return (host) => {
    const service = made.get(host) ?? create(host)
    made.set(host, service)
    return service
  }
}
