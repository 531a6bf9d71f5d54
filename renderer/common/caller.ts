import type { Peer } from '#contract/rpc/peer.ts'
import type { EventTable, MethodTable } from '#contract/rpc/tables.ts'

/** A peer of which only these methods are asked for. */
export type Caller<Methods extends MethodTable> = Pick<Peer<Methods, EventTable>, 'call'>
