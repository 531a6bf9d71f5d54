/*
 * Shows, adds, removes and reorders the folders a group works in. Changes to the folder list go
 * through one helper, which refuses while the group's topic is busy, writes, and then tells
 * listeners. Picking a folder happens before that helper runs.
 */
import { mkdir } from 'node:fs/promises'

import type { Group } from '#contract/groups/group.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { announceGroup } from '../../services/groups/announceGroup.ts'
import { knownGroup } from '../../services/groups/knownGroup.ts'
import { isTopicBusy } from '../../services/groups/topicChanges.ts'
import { groupHome } from '../../services/workplace/selectedFolders.ts'
import { usableFolder } from '../../services/workplace/topicFolders.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store, host } = brain
  /** Members at work would lose the ground under their feet. */
  const change = (groupId: string, kind: 'added' | 'removed' | undefined, write: () => void): Group => {
    // Checked right before the write with no await in between, so no other call can slip in after
    // the check.
    if (isTopicBusy(brain, knownGroup(brain, groupId).conversationId)) throw new RpcError(RpcErrorCodes.busy, 'topic_workplace_busy')
    write()
    // Read again after the write, so that the audit entry and the answer reflect the stored group.
    const group = knownGroup(brain, groupId)
    if (kind) store.audit.append({ botId: group.coordinatorBotId, kind: `group.folder.${kind}`, detail: { groupId, actor: 'user' } })
    announceGroup(brain, groupId)
    brain.emit('changes.changed', { conversationKey: `group:${groupId}`, topicId: group.conversationId, reason: 'folder' })
    return group
  }
  return {
    'groups.folders.reveal': async ({ groupId, folderId = 'home' }, { signal }) => {
      const group = knownGroup(brain, groupId)
      // Besides home, just folders the group has used and that carry no location can be revealed;
      // the path comes from the store, never from the request.
      const path = folderId === 'home' ? groupHome(brain, group)?.path : store.groupTopics.used(groupId).find(({ id, location }) => id === folderId && location === undefined)?.path
      if (path === undefined) throw new RpcError(RpcErrorCodes.invalidParams, 'Unknown group folder')
      // The home folder may not exist yet, and there would be nothing to reveal.
      if (folderId === 'home') await mkdir(path, { recursive: true, mode: 0o700 })
      await host.revealPath({ path, allowedRoots: [path] }, signal)
      return { ok: true }
    },
    'groups.folders.used': ({ groupId }) => ({
      folders: store.groupTopics.used(knownGroup(brain, groupId).id).slice(0, 32).map(({ id, name }) => ({ id, name })),
    }),
    'groups.folders.setPrimary': ({ groupId, folderId }) => change(groupId, undefined, () => store.groupFolders.setPrimary(groupId, folderId)),
    'groups.folders.add': async ({ groupId, location, create }, { signal }) => {
      const group = knownGroup(brain, groupId)
      // No other computer can be paired yet.
      if (location !== undefined) throw new RpcError(RpcErrorCodes.unsupported, 'runner_offline')
      const picked = await host.pickFolder(signal, create === undefined ? undefined : { create })
      // Nothing was picked, so the group is returned as it was, without an audit entry or an
      // announcement.
      if (picked === null) return group
      const path = await usableFolder(brain, picked)
      // The busy check inside change comes after the dialog, so work that began while the person
      // was choosing still blocks the new folder.
      return change(groupId, 'added', () => void store.groupFolders.add(groupId, { path }))
    },
    'groups.folders.remove': ({ groupId, folderId }) => change(groupId, 'removed', () => void store.groupFolders.remove(groupId, folderId)),
  }
})
