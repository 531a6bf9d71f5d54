import { useEffect, useMemo } from 'react'

import { LocalActivity, type LocalActivityState } from '../../activity/localActivity.ts'
import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import { type Readable, Store } from '../../base/stores/store.ts'

export interface MembersActivityState {
  members: readonly LocalActivityState[]
  /** What one of them asked for could not be read. */
  error: boolean
}

const nobody: MembersActivityState = { members: [], error: false }

/** Stands in for what the members do until there is a brain to tell it. */
export const noMembers: Readable<MembersActivityState> = { getSnapshot: () => nobody, subscribe: () => () => {} }

/** What all members of a group are doing right now. */
export class MembersActivity extends Store<MembersActivityState> {
  readonly #members: readonly LocalActivity[]

  constructor(peer: BrainPeer, botIds: readonly string[]) {
    super(nobody)
    this.#members = botIds.map((id) => new LocalActivity(peer, id))
  }

  readonly refresh = async (): Promise<void> => {
    await Promise.all(this.#members.map((member) => member.refresh()))
  }

  /** Follows them until the returned function is called. */
  readonly start = (): (() => void) => {
    const publish = (): void => {
      const members = this.#members.map((member) => member.getSnapshot())
      this.patch({ members, error: members.some(({ error }) => error) })
    }
    const ends = this.#members.flatMap((member) => [member.subscribe(publish), member.start()])
    publish()
    return () => {
      for (const end of ends) end()
    }
  }
}

/** Follows the members for as long as the component is there; nothing without a brain. */
export function useMembersActivity(botIds: readonly string[]): MembersActivity | undefined {
  const { peer } = useRpc()
  const key = botIds.toSorted().join(' ')
  const activity = useMemo(() => peer && new MembersActivity(peer, key.split(' ')), [peer, key])
  useEffect(() => activity?.start(), [activity])
  return activity
}
