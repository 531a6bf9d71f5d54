/*
 * Keeps the folders of a topic that has not begun on one computer, and gives a picker what it
 * shows and can do. The selection belongs to the caller: it comes in as `selection`, and each
 * change leaves through `set`. The hook itself only remembers the folders picked meanwhile,
 * because the selection holds nothing but ids and the group's own list does not name them yet.
 * Where a change would mix two computers, the new primary folder stands alone.
 */
import { useState } from 'react'

import type { Group, GroupFolder } from '#contract/groups/group.ts'
import type { FolderSelection } from '#contract/topics/folders.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { folderError } from '../../folders/folderError.ts'
import type { InheritedFolders } from '../../folders/FolderPickerPanel.tsx'
import type { FolderModel, FolderTarget } from '../../folders/model.ts'
import { without, withPrimary, withReadonly } from '../../folders/selection.ts'
import { useRunners } from '../../folders/useRunners.ts'
import { useT } from '../../kit/texts.ts'
import { folderEntry, groupHome } from './folderEntry.ts'

export interface DraftFoldersOptions {
  group: Group
  /** What the topic begins with. */
  selection: FolderSelection
  set: (selection: FolderSelection) => void
}

/** The folders of a topic that begins with its first message: all of them on one computer. */
export function useDraftFolders({ group, selection, set }: DraftFoldersOptions): { model: FolderModel; inherit: InheritedFolders } {
  const t = useT()
  const { peer } = useRpc()
  const runners = useRunners(peer)
  const { busy: pending, error, setError, run } = useAction()
  // The role is left out since a folder's part in the topic follows from `selection`, not from
  // this list.
  const [picked, setPicked] = useState<readonly Omit<GroupFolder, 'role'>[]>([])
  const { id: groupId, folders = [], primaryFolderId } = group
  // A folder that was picked again replaces the group's entry of the same id, so each id is listed
  // once.
  const known = [...folders.filter(({ id }) => picked.every((folder) => folder.id !== id)), ...picked]
  const entries = known.map((folder) => folderEntry(folder, runners, t('remote.runner.kind')))
  // An unknown id, like 'home' itself, gives `groupHome`. That has no location and so counts as
  // this computer.
  const entryOf = (id: string) => entries.find((entry) => entry.id === id) ?? groupHome

  const isElsewhere = (location: string | undefined): boolean => location !== entryOf(selection.primary).location
  const only = (id: string): FolderSelection => ({ primary: id, readonly: [] })
  const change = (next: FolderSelection): void => {
    setError(undefined)
    set(next)
  }
  /** The group's own folder is on this computer, as what is only read has to be. */
  const isRemotePrimary = (id: string): boolean => id === selection.primary && entryOf(id).location !== undefined
  const pick = (target: FolderTarget, place: { location?: string; path?: string } = {}): void => {
    // Refused before anything is asked: a folder to be read has to be where the primary one is.
    if (target === 'readonly' && isElsewhere(place.location)) return
    void run(async (signal) => {
      const choice = await requirePeer(peer).call('groups.topics.pickFolder', { groupId, ...place }, { signal })
      if (!choice) return
      const { choiceId: id, ...folder } = choice
      // The answer carries no display path, so its path serves as one. An earlier pick of the same
      // id is dropped first.
      setPicked((now) => [...now.filter((other) => other.id !== id), { id, ...folder, displayPath: folder.path }])
      // When `withReadonly` has no selection to give, the present one stays.
      if (target === 'readonly') set(withReadonly(selection, id) ?? selection)
      else set(target === 'only' || isElsewhere(folder.location) ? only(id) : withPrimary(selection, id))
    }, folderError)
  }

  const inherited: FolderSelection = {
    primary: primaryFolderId ?? 'home',
    readonly: folders.flatMap(({ id }) => (id === primaryFolderId ? [] : id)),
  }
  // `recent` offers the known folders that the topic does not use at the moment.
  const chosen = new Set([selection.primary, ...selection.readonly])
  return {
    model: {
      primary: entryOf(selection.primary),
      readonly: selection.readonly.map(entryOf),
      recent: entries.filter(({ id }) => !chosen.has(id)),
      busy: false,
      pending,
      error,
      homeLabel: 'folders.groupHome',
      runners,
      browseRunner: peer && ((location, path, signal) => peer.call('workplaces.browse', { location, path }, { signal })),
      pickRunner: (location, path, target) => pick(target, { location, path }),
      pick: (target) => pick(target),
      // With the primary folder on this computer and two to read, choosing one on a runner leaves
      // only that one: primary is its id, and `readonly` is empty.
      setPrimary: (id) => change(isElsewhere(entryOf(id).location) ? only(id) : withPrimary(selection, id)),
      setOnly: (id) => change(only(id)),
      setReadonly(id) {
        // A primary folder on a runner cannot become one to read, as the group's own folder would
        // then lead from this computer. The selection goes back to 'home' alone.
        if (isRemotePrimary(id)) change(only('home'))
        else if (!isElsewhere(entryOf(id).location)) change(withReadonly(selection, id) ?? selection)
      },
      remove: (id) => change(isRemotePrimary(id) ? only('home') : without(selection, id)),
    },
    inherit: {
      name: primaryFolderId ? entryOf(primaryFolderId).name : t('folders.groupHome'),
      active: JSON.stringify([inherited.primary, inherited.readonly]) === JSON.stringify([selection.primary, selection.readonly]),
      select: () => change(inherited),
    },
  }
}
