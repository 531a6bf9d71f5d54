/*
 * Remembers folders picked before their topic exists and later turns a selection of ids into the
 * folders of that topic. add() hands out a random id for a path, and resolve() accepts such ids
 * next to those of the group's current folders. The choices live in memory only, so a restart
 * forgets them.
 */
import { randomUUID } from 'node:crypto'

import type { FolderSelection } from '#contract/topics/folders.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { dropOldest } from '#platform/base/dropOldest.ts'
import type { TopicFolders } from '#store/groups/groupTopicsRepo.ts'

import type { Brain } from '../../brain.ts'

/** Long enough to write a first message. */
const LIFETIME_MS = 24 * 3_600_000
const MAX_CHOICES = 200

interface Choice {
  readonly groupId: string
  readonly path: string
  readonly at: number
}

/** Folders that the person picked for topics that are still to begin. */
export class FolderChoices {
  readonly #brain: Brain
  readonly #choices = new Map<string, Choice>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  add(groupId: string, path: string): string {
    const id = randomUUID()
    this.#choices.set(id, { groupId, path, at: Date.now() })
    dropOldest(this.#choices, MAX_CHOICES)
    return id
  }

  /** What a selection of such folders and of the group's own comes to. */
  resolve(groupId: string, { primary, readonly }: FolderSelection): TopicFolders {
    const known = new Map(this.#brain.store.groupTopics.current(groupId).folders.map((folder) => [folder.id, folder]))
    const createdAt = new Date().toISOString()
    // The primary folder goes first, so it gets position 0 and is the one kept when a readonly
    // folder has the same path.
    const ids = [...(primary === 'home' ? [] : [primary]), ...readonly]
    const folders = ids.map((id, position) => {
      // The group's own folders are looked up first; only an unknown id has to be a choice that
      // still holds.
      const folder = known.get(id) ?? { id, path: this.#pathOf(groupId, id), location: 'local', displayPath: null, createdAt }
      return { ...folder, position }
    })
    // Compares path and location, not ids, since one folder may have been picked twice under
    // different ids.
    const isFirst = ({ path, location }: (typeof folders)[number], index: number): boolean =>
      folders.findIndex((other) => other.path === path && other.location === location) === index
    return { folders: folders.filter(isFirst), primaryFolderId: primary === 'home' ? null : primary }
  }

  #pathOf(groupId: string, id: string): string {
    const choice = this.#choices.get(id)
    // A choice counts only for its own group and for less than 24 hours. Using it doesn't remove
    // it, so it can be resolved again until then.
    if (choice?.groupId === groupId && Date.now() - choice.at < LIFETIME_MS) return choice.path
    throw new RpcError(RpcErrorCodes.invalidParams, 'group_topic_folder_expired')
  }
}
