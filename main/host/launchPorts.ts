import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { framePort } from '#contract/rpc/framePort.ts'
import { createPeer, type Peer } from '#contract/rpc/peer.ts'
import type { RpcPort } from '#contract/rpc/port.ts'
import { Disposables } from '#platform/base/disposables.ts'
import type { Shell, ShellPort } from '#platform/shell/api.ts'

import { utilityPort } from '../brain/process/utilityPort.ts'
import type { BrainHostOptions } from './brainHost.types.ts'

/** Of all events, the brain sends its owner these. */
const ownerEvents = {
  'settings.changed': Events['settings.changed'],
  'bots.changed': Events['bots.changed'],
  'inbox.changed': Events['inbox.changed'],
  'runtime.activeRuns': Events['runtime.activeRuns'],
  'runtime.liveActivity': Events['runtime.liveActivity'],
} as const

export type MainPeer = Peer<typeof Methods, typeof ownerEvents>

/** The five channels between owner and one launch of the brain. */
export interface LaunchPorts {
  /** The brain's ends in the order in which it takes them. */
  readonly forBrain: readonly ShellPort[]
  /** The owner's own questions to the brain. */
  readonly mainPeer: MainPeer
  dispose(): void
}

export function openLaunchPorts(
  shell: Pick<Shell, 'createChannel'>,
  business: BrainHostOptions['business'],
  serveHost: (port: RpcPort) => { dispose(): void },
): LaunchPorts {
  const [businessPort, brainBusiness] = shell.createChannel()
  const [hostPort, brainHost] = shell.createChannel()
  const [mainPort, brainMain] = shell.createChannel()
  // The pages of remote links and the editors' agent will be served on these two.
  const [linkPort, brainLink] = shell.createChannel()
  const [acpPort, brainAcp] = shell.createChannel()

  const open = new Disposables()
  open.add(...[businessPort, hostPort, mainPort, linkPort, acpPort].map((port) => () => port.close()))
  open.add(business.onMessage((message) => businessPort.post(message)))
  businessPort.onMessage((message) => business.post(message))
  businessPort.start()
  const host = serveHost(framePort(hostPort))
  const mainPeer = createPeer(utilityPort(mainPort), { methods: Methods, events: ownerEvents })
  open.add(() => host.dispose(), () => mainPeer.dispose())
  return {
    forBrain: [brainBusiness, brainHost, brainMain, brainLink, brainAcp],
    mainPeer,
    dispose: () => open.dispose(),
  }
}
