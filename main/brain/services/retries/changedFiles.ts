import type { Message } from '#contract/chat/message.ts'
import type { Run } from '#contract/runs/run.ts'
import type { StoredCheckpoint } from '#store/files/fileCheckpointsRepo.ts'
import type { Store } from '#store/store.ts'

import type { Brain } from '../../brain.ts'
import { services as checkpointsOf } from '../checkpoints/index.ts'

const PAGE_LENGTH = 200

/** What one run did to files that are to be put back. */
export interface RunFiles {
  readonly checkpoint: StoredCheckpoint
  readonly itemIds: readonly string[]
}

/**
 * What runs changed since a message, the latest run first, so that each puts back what the one before it left. Files that
 * somebody else has changed since are left alone.
 */
export async function filesChangedSince(brain: Brain, message: Message): Promise<RunFiles[]> {
  const checkpoints = checkpointsOf(brain)
  const isOurs = new Map<string, boolean>()
  const found: RunFiles[] = []
  for (const run of runsSince(brain.store, message)) {
    for (const checkpoint of await checkpoints.ofRun(run.id)) {
      if (checkpoint.state === 'expired') continue
      const itemIds: string[] = []
      for (const { id, path, restorable } of checkpoint.items) {
        if (!isOurs.has(path)) isOurs.set(path, await checkpoints.restorer.isAsLeft(checkpoint, id))
        if (restorable && isOurs.get(path)) itemIds.push(id)
      }
      if (itemIds.length > 0) found.push({ checkpoint, itemIds })
    }
  }
  return found
}

export const pathsOf = (files: readonly RunFiles[]): ReadonlySet<string> =>
  new Set(files.flatMap(({ checkpoint, itemIds }) => checkpoint.items.flatMap(({ id, path }) => (itemIds.includes(id) ? path : []))))

/** The runs of the topic from the one that answered the message on, with those that they started; the latest first. */
function runsSince(store: Store, { conversationId, runId, createdAt }: Message): Run[] {
  const since: Run[] = []
  for (let before: string | undefined; ; before = since.at(-1)?.id) {
    const page = store.runs.list({ conversationId }, { limit: PAGE_LENGTH, ...(before && { before }) })
    const first = page.findIndex((run) => run.id === runId)
    const later = first === -1 ? page.filter((run) => run.createdAt > createdAt) : page.slice(0, first + 1)
    since.push(...later)
    if (first !== -1 || later.length < PAGE_LENGTH) break
  }
  const started = (run: Run): Run[] => [
    run,
    ...store.runs.childIds(run.id, PAGE_LENGTH).flatMap((id) => {
      const child = store.runs.get(id)
      return child ? started(child) : []
    }),
  ]
  return [...new Map(since.flatMap(started).map((run) => [run.id, run])).values()].toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))
}
