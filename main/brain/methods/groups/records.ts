import type { Group } from '#contract/groups/group.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { runs as runsOf } from '../../engine/runs.ts'
import { announceGroup, type GroupChange } from '../../services/groups/announceGroup.ts'
import { services as groupsOf } from '../../services/groups/index.ts'
import { defineMethods } from '../handlers.ts'

const ok = { ok: true } as const

export const methods = defineMethods((brain) => {
  const { groups } = brain.store
  const runs = runsOf(brain)
  const changed = (group: Group | undefined, reason: GroupChange = 'updated'): Group => {
    if (!group) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_group')
    announceGroup(brain, group.id, reason)
    return group
  }
  const known = (groupId: string): Group => {
    const group = groups.get(groupId)
    if (!group) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_group')
    return group
  }
  /** Nobody would see what its members still do. */
  const stopRuns = (groupId: string): void => {
    for (const run of runs.active) if (brain.store.runs.get(run.id)?.groupId === groupId) run.stop()
  }
  return {
    'groups.create': (group) => changed(groups.create(group), 'created'),
    'groups.update': ({ groupId, ...patch }) => {
      const before = known(groupId)
      const group = changed(groups.update(groupId, patch))
      if (group.paused !== before.paused) groupsOf(brain).pauses.changed(groupId, group.paused)
      return group
    },
    'groups.addMember': ({ groupId, botId }) => changed(groups.addMember(known(groupId).id, botId), 'members'),
    'groups.removeMember': ({ groupId, botId }) => changed(groups.removeMember(known(groupId).id, botId), 'members'),
    'groups.list': (page) => groups.list(page),
    'groups.get': ({ groupId }) => known(groupId),
    'groups.archive': ({ groupId }) => {
      stopRuns(known(groupId).id)
      return changed(groups.setArchived(groupId, true))
    },
    'groups.restore': ({ groupId }) => changed(groups.setArchived(known(groupId).id, false)),
    'groups.delete': ({ groupId }) => {
      if (runs.active.some((run) => brain.store.runs.get(run.id)?.groupId === groupId)) throw new RpcError(RpcErrorCodes.busy, 'group_busy')
      const { sessionFiles } = groups.remove(known(groupId).id)
      runs.forgetSessions(sessionFiles)
      announceGroup(brain, groupId, 'deleted')
      return ok
    },
  }
})
