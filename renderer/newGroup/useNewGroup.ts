/*
 * Holds the draft of a new group while its members are picked, then has the group created over RPC
 * and opens its chat. Only the picked ids, the typed name and the chosen id are kept as state.
 * Members and coordinator are worked out anew at each render, so they follow changes in the
 * workspace.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import { MAX_GROUP_MEMBERS } from '#contract/groups/group.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspace, useWorkspaceSource } from '../base/workspace.ts'
import { useAction } from '../common/useAction.ts'

const MAX_NAME = 200

/** Whether a Bot can coordinate a group: that takes one that reads, writes and hands out work by itself. */
const canCoordinate = ({ category, kind }: Bot): boolean => category !== 'image' && kind !== 'agent'

/** A group that is being put together, until it is made. */
export function useNewGroup() {
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const { refresh } = useWorkspaceSource()
  const bots = useWorkspace((workspace) => workspace.bots.filter(({ archivedAt }) => !archivedAt))
  const { busy, error, run } = useAction()
  const [picked, setPicked] = useState<readonly string[]>([])
  const [name, setName] = useState('')
  const [choice, setChoice] = useState<string>()

  // Keeps the order of picking and drops an id whose Bot has since been archived or is gone.
  const members = picked.flatMap((id) => bots.find((bot) => bot.id === id) ?? [])
  const coordinators = members.filter(canCoordinate)
  // A choice counts only while that Bot is a member able to coordinate; otherwise the main Bot
  // steps in, then the first candidate picked. With no candidate it is undefined, and create does
  // nothing.
  const coordinator = coordinators.find(({ id }) => id === choice) ?? coordinators.find(({ isMain }) => isMain) ?? coordinators[0]
  const isUncertain = error === 'workspace.createUncertain'
  const isFull = picked.length >= MAX_GROUP_MEMBERS

  const create = async (): Promise<void> => {
    // While the error says the outcome is uncertain nothing is sent, as a repeat could make a
    // second group.
    if (members.length < 2 || !coordinator || isUncertain) return
    // A blank name becomes the members' names joined and cut to MAX_NAME; a typed name is trimmed
    // but not cut here.
    const group = await run(() =>
      requirePeer(peer).call('groups.create', {
        name: name.trim() || members.map((member) => member.name).join('、').slice(0, MAX_NAME),
        botIds: members.map(({ id }) => id),
        coordinatorBotId: coordinator.id,
      }),
    )
    if (!group) return
    // Its conversation needs it to be known.
    await refresh()
    navigate({ name: 'chat', groupId: group.id })
  }
  return {
    bots,
    members,
    isFull,
    toggle(id: string) {
      if (busy) return
      // Taking a Bot out works even when the group is full; only adding is held back.
      if (picked.includes(id)) setPicked(picked.filter((other) => other !== id))
      else if (!isFull) setPicked([...picked, id])
    },
    name,
    setName,
    coordinators,
    coordinator,
    choose: setChoice,
    busy,
    error,
    isUncertain,
    refresh,
    create,
  }
}

export type NewGroup = ReturnType<typeof useNewGroup>
