import type { RoutineControl } from '#contract/routines/power.ts'

import type { Logger } from '../../log/logger.ts'
import type { ControlSource } from './controlSource.ts'
import { hostClients } from './host.generated.ts'
import type { HostPeer } from './hostLink.ts'

/** What the brain asks of the desktop, which only its owner reaches: the clients of all files in `host`. */
export const createBrainHost = (peer: HostPeer, logger: Logger, controls: ControlSource<RoutineControl>) =>
  hostClients({ peer, logger, controls })

export type BrainHost = ReturnType<typeof createBrainHost>
