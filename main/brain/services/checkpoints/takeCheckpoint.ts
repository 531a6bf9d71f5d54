/*
 * Builds the checkpoint for one folder of a run and leaves storing it to the caller. Each listed
 * change gets a new id, under which it appears twice: among the items that people see, and among
 * the images that a restore reads from. Whether it can be taken back depends on whether its
 * versions are still kept.
 */
import { randomUUID } from 'node:crypto'

import type { FileCheckpoint } from '#contract/changes/checkpoint.ts'
import type { CheckpointImage, CheckpointImages } from '#store/files/checkpointImage.ts'
import type { StoredCheckpoint } from '#store/files/fileCheckpointsRepo.ts'
import type { FileChange } from '#store/files/runFileChangesRepo.ts'

import type { RunOfBot, Versions } from './versions.ts'

/** As many files as a person is shown of one checkpoint. */
const MAX_ITEMS = 500

export interface RunPlace extends RunOfBot {
  readonly conversationKey: string
}

/** What a run changed in one folder, in the form in which it can be taken back. */
export async function takeCheckpoint(versions: Versions, run: RunPlace, root: string, changes: readonly FileChange[]): Promise<StoredCheckpoint> {
  const { botId, runId, conversationKey } = run
  // Those that can be taken back go first where there is no room for all.
  const listed = [...changes].sort((a, b) => Number(a.kind === 'command') - Number(b.kind === 'command')).slice(0, MAX_ITEMS)
  const images = new Map<string, CheckpointImages>()
  const items: FileCheckpoint['items'] = []
  for (const change of listed) {
    const [before, after] = await Promise.all([
      imageOf(versions, run, change.beforeRef, change.beforeMode), imageOf(versions, run, change.afterRef, change.afterMode),
    ])
    const id = randomUUID()
    const reason = reasonAgainst(change, before, after)
    images.set(id, { before, after })
    items.push({ id, path: change.path, kind: change.kind, restorable: reason === null, reason })
  }
  // The state looks at the listed items alone, and one that can't be taken back makes it partial.
  // Of 620 changes 500 are listed and truncated is true, yet the state can still be available.
  return {
    id: randomUUID(), botId, runId, scopeKey: conversationKey, root,
    identity: { path: root, device: changes[0]?.rootDevice ?? '', inode: changes[0]?.rootInode ?? '' },
    state: items.every(({ restorable }) => restorable) ? 'available' : 'partial',
    version: 1, truncated: changes.length > listed.length, createdAt: new Date().toISOString(), items, images,
  }
}

/**
 * Null stands both for a version that never was and for one that is no longer kept; reasonAgainst
 * tells them apart by the mode.
 */
async function imageOf(versions: Versions, run: RunOfBot, ref: string | null, mode: number | null): Promise<CheckpointImage | null> {
  const bytes = ref === null ? undefined : await versions.size(run, ref)
  // The ref serves as the hash too, which a restore compares with the SHA-256 of the file on disk.
  return ref === null || mode === null || bytes === undefined ? null : { hash: ref, blob: ref, bytes, mode }
}

function reasonAgainst({ kind, beforeMode, afterMode }: FileChange, before: CheckpointImage | null, after: CheckpointImage | null) {
  // A mode says that there was a version, an image that it is still kept, so the two must agree on
  // each side. An added file has neither before and both after, which is whole; a mode without its
  // image is not.
  const isWhole = (before !== null) === (beforeMode !== null) && (after !== null) === (afterMode !== null)
  // With no image on either side the modes can agree as well, but there is nothing to put back.
  if (isWhole && (before ?? after)) return null
  return kind === 'command' ? 'command' : 'snapshot_missing'
}
