/*
 * Creates, changes, archives and deletes groups. A change is stored first and then announced, and
 * runs that no longer belong are stopped after that. Deletion reverses part of this: the runs must
 * have ended before the record goes, and the announcement comes last.
 */
import type { Group } from '#contract/groups/group.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { runs as runsOf } from '../../engine/runs.ts'
import { announceGroup, type GroupChange } from '../../services/groups/announceGroup.ts'
import { services as groupsOf } from '../../services/groups/index.ts'
import { knownGroup } from '../../services/groups/knownGroup.ts'
import { services as permissionsOf } from '../../services/permissions/index.ts'
import { defineMethods } from '../handlers.ts'

const ok = { ok: true } as const

export const methods = defineMethods((brain) => {
  const { groups } = brain.store
  const runs = runsOf(brain)
  // The store answers undefined for a group it does not know; that becomes an error before
  // anything is announced.
  const changed = (group: Group | undefined, reason: GroupChange = 'updated'): Group => {
    if (!group) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_group')
    announceGroup(brain, group.id, reason)
    return group
  }
  /** Nobody would see what its members still do. */
  const runsOfGroup = (groupId: string) => runs.active.filter((run) => brain.store.runs.get(run.id)?.groupId === groupId)
  const stopRuns = (groupId: string): void => {
    for (const run of runsOfGroup(groupId)) run.stop({ forNow: true })
  }
  return {
    'groups.create': (group) => changed(groups.create(group), 'created'),
    'groups.update': ({ groupId, ...patch }) => {
      const before = knownGroup(brain, groupId)
      const group = changed(groups.update(groupId, patch))
      // Updates such as a new name leave paused alone, so the pause service hears just of a real
      // switch.
      if (group.paused !== before.paused) groupsOf(brain).pauses.changed(groupId, group.paused)
      return group
    },
    'groups.addMember': ({ groupId, botId }) => changed(groups.addMember(knownGroup(brain, groupId).id, botId), 'members'),
    'groups.removeMember': ({ groupId, botId }) => {
      const group = changed(groups.removeMember(knownGroup(brain, groupId).id, botId), 'members')
      // Runs of the other members go on; just those of the removed bot are stopped.
      for (const run of runsOfGroup(groupId)) if (run.botId === botId) run.stop()
      return group
    },
    'groups.list': (page) => groups.list(page),
    'groups.get': ({ groupId }) => knownGroup(brain, groupId),
    'groups.archive': ({ groupId }) => {
      const group = changed(groups.setArchived(knownGroup(brain, groupId).id, true))
      // Stopped after the group is archived, so that ending runs find it archived already.
      stopRuns(groupId)
      return group
    },
    'groups.restore': ({ groupId }) => changed(groups.setArchived(knownGroup(brain, groupId).id, false)),
    'groups.delete': async ({ groupId }) => {
      // What a member did there would be gone, and nobody has taken it over yet.
      const isUnmerged = brain.store.groupMemberWorkspaces.list(knownGroup(brain, groupId).id).some(({ state }) => !['integrated', 'removed'].includes(state))
      // For example, a workspace in any state but integrated or removed blocks the deletion,
      // before anything has been changed.
      if (isUnmerged) throw new RpcError(RpcErrorCodes.busy, 'worktree_unmerged')
      // Its plan would begin the next steps while the last ones end.
      groups.setArchived(groupId, true)
      stopRuns(groupId)
      permissionsOf(brain).withdraw(groupId)
      // Stopping just asks a run to end. Waiting here keeps a run from still working for the group
      // while its records are removed.
      await Promise.all(runsOfGroup(groupId).map(({ ended }) => ended))
      // Looked up again because another deletion may have finished during the wait; the call then
      // fails as for an unknown group.
      const { sessionFiles } = groups.remove(knownGroup(brain, groupId).id)
      // The session files are known just from the removal, so they are forgotten after it.
      runs.forgetSessions(sessionFiles)
      announceGroup(brain, groupId, 'deleted')
      return ok
    },
  }
})
