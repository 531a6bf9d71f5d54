/*
 * Shows the folders that a group has and changes them by calls to the peer. Nothing is kept here:
 * the lists are worked out from the group on every render, so a change shows once the caller
 * passes the changed group. Each operation goes through `change`, which gives it a peer and a
 * signal and turns failures into texts with `folderError`.
 */
import type { Group } from '#contract/groups/group.ts'

import { type BrainPeer, requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { folderError } from '../../folders/folderError.ts'
import type { FolderModel, FolderTarget } from '../../folders/model.ts'
import { useRunners } from '../../folders/useRunners.ts'
import { useT } from '../../kit/texts.ts'
import { folderEntry, groupHome } from './folderEntry.ts'

/** The folders that a group's current topic works in: its Bots write to the first one and read the others. */
export function useGroupFolders({ id: groupId, folders = [], primaryFolderId }: Group, isRunning: boolean): FolderModel {
  const t = useT()
  const { peer } = useRpc()
  const runners = useRunners(peer)
  const { busy: pending, error, run } = useAction()
  const entries = folders.map((folder) => folderEntry(folder, runners, t('remote.runner.kind')))

  // `requirePeer` is called inside `run`, so what it throws is reported in the same way as a
  // failed call.
  const change = (operation: (brain: BrainPeer, signal: AbortSignal) => Promise<unknown>): void =>
    void run((signal) => operation(requirePeer(peer), signal), folderError)
  const add = (target: FolderTarget, place: { create?: boolean } | { location: string; path: string }): void =>
    change(async (brain, signal) => {
      const group = await brain.call('groups.folders.add', { groupId, ...place }, { signal })
      // The new folder is the one whose id was not in the list before. If the group had it
      // already, none is found and the primary folder stays as it is.
      const added = group.folders?.find(({ id }) => folders.every((folder) => folder.id !== id))
      if (added && target !== 'readonly') await brain.call('groups.folders.setPrimary', { groupId, folderId: added.id }, { signal })
    })
  // The picker's 'home' is no stored folder; the call says null for it.
  const setPrimary = (id: string): void =>
    change((brain, signal) => brain.call('groups.folders.setPrimary', { groupId, folderId: id === 'home' ? null : id }, { signal }))
  return {
    primary: entries.find(({ id }) => id === primaryFolderId) ?? groupHome,
    readonly: entries.filter(({ id }) => id !== primaryFolderId),
    recent: [],
    busy: isRunning,
    pending,
    error,
    homeLabel: 'folders.groupHome',
    runners,
    browseRunner: peer && ((location, path, signal) => peer.call('workplaces.browse', { location, path }, { signal })),
    pickRunner: (location, path, target) => add(target, { location, path }),
    pick: (target, create) => add(target, create ? { create } : {}),
    setPrimary,
    setOnly: setPrimary,
    // Every folder but the primary one is read already. Putting 'home' first moves the primary
    // folder among those, so no other call is needed.
    setReadonly: (id) => id === primaryFolderId && setPrimary('home'),
    remove: (folderId) => change((brain, signal) => brain.call('groups.folders.remove', { groupId, folderId }, { signal })),
  }
}
