/*
 * Lets a model merge, retire or reword the memories of one owner and returns a receipt for each
 * change or proposal. `take` turns the numbers of the draft into memories and gives each out once;
 * `note` then applies or proposes a change, within the `room` left for receipts. Merges come
 * first, then retirements, then rewordings, so an entry used by an earlier step is gone for the
 * later ones.
 */
import * as z from 'zod'

import { type Memory, type MemoryOwner, MemoryTextSchema } from '#contract/memory/memory.ts'
import type { DreamProgress, DreamReceipt } from '#store/memory/memoryDreamRepo.ts'

import type { Brain } from '../../brain.ts'
import { memoryWork as words } from '../../words/memoryWork.ts'
import { services as memoriesOf } from '../memory/index.ts'
import type { Spent } from './askModel.ts'
import type { WorkModels } from './models.ts'

const MAX_READ = 150

const entry = z.int().positive()
const DraftSchema = z.object({
  merge: z.array(z.object({ entries: z.array(entry).min(2).max(10), text: MemoryTextSchema })).max(50).default([]),
  retire: z.array(entry).max(50).default([]),
  propose: z.array(z.object({ entry, text: MemoryTextSchema })).max(50).default([]),
})

export interface Tidied extends DreamProgress {
  facts: (MemoryOwner & { through: number }) | undefined
}

/** Has a model look through an owner's memories. What the person has said or confirmed themselves is only proposed to change. */
export async function tidy(brain: Brain, owner: MemoryOwner, models: WorkModels, { spent, room }: { spent: Spent; room: number }, signal: AbortSignal): Promise<Tidied> {
  const { store } = brain
  // Expired memories are left out before numbering, so the model's numbers match `read`, not the
  // store's list.
  const read = store.memories.list([owner], { limit: MAX_READ }).filter(({ expiresAt }) => !expiresAt || Date.parse(expiresAt) > Date.now())
  const progress = { merged: 0, retired: 0, proposed: 0 }
  const receipts: DreamReceipt[] = []
  const news = store.memoryDreams.unreadFacts(owner, read.map(({ id }) => id), Date.now())
  const through = news.at(-1)?.seq
  const facts = through === undefined ? undefined : { ...owner, through }
  // No model is asked about fewer than two memories, but `facts` still tells how far the news was
  // read.
  if (read.length < 2) return { ...progress, receipts, facts }

  const text = words.memories(read, new Set(news.map(({ memoryId }) => memoryId)))
  const draft = await models.ask({ instructions: words.dream, text, schema: DraftSchema, spent }, signal)
  /** Each is changed once: what comes later was thought of the list as it was. */
  const left = new Map(read.map((memory, index) => [index + 1, memory]))
  const take = (numbers: readonly number[]): Memory[] => {
    // Repeated numbers collapse: `[3, 3]` yields one memory, which is too few for a merge.
    const wanted = [...new Set(numbers)]
    const found = wanted.flatMap((number) => left.get(number) ?? [])
    // What changed while the model was thinking is left alone.
    if (found.length !== wanted.length || found.some(({ id, updatedAt }) => store.memories.get(id)?.updatedAt !== updatedAt)) return []
    // Reached only when all wanted entries were found unchanged. A refused group stays in `left`,
    // so its entries can still be retired or reworded.
    for (const number of wanted) left.delete(number)
    return found
  }
  const memories = memoriesOf(brain)
  const note = (memory: Memory, change: { action: 'update' | 'remove'; text: string }, accepted: boolean): void => {
    const wanted = { ...owner, ...change, botId: memory.botId, category: memory.category, why: memory.why, how: memory.how, messageId: null, memoryId: memory.id }
    // `earlier` is asked only for what would remain a proposal; an accepted change goes ahead
    // regardless.
    if (receipts.length >= room || store.redact(change.text) !== change.text || (!accepted && store.memoryProposals.earlier(wanted))) return
    const { proposal } = memories.propose(wanted, accepted)
    receipts.push({ botId: memory.botId, proposalId: proposal.id })
    if (!accepted) progress.proposed++
  }
  for (const { entries, text: merged } of draft.merge) {
    const [first, ...others] = take(entries)
    // A merge takes one receipt for each entry. With a room of 5 and 3 receipts, two entries still
    // fit (3 + 1 < 5), while three are skipped (3 + 2 = 5).
    if (!first || others.length === 0 || receipts.length + others.length >= room) continue
    // A single confirmed entry turns the whole merge into proposals.
    const mayDecide = [first, ...others].every(({ confirmedAt }) => !confirmedAt)
    // The first entry lives on with the merged text; the others are removed.
    note(first, { action: 'update', text: merged }, mayDecide)
    for (const other of others) note(other, { action: 'remove', text: other.text }, mayDecide)
    if (mayDecide) progress.merged += others.length + 1
  }
  // Taken one by one, so that a stale or unknown number doesn't hold back the rest.
  for (const memory of draft.retire.flatMap((number) => take([number]))) {
    if (memory.confirmedAt) note(memory, { action: 'remove', text: memory.text }, false)
    else if (receipts.length < room) {
      receipts.push({ botId: memory.botId, proposalId: memories.retire(memory) })
      progress.retired++
    }
  }
  for (const { entry: number, text: better } of draft.propose) {
    const [memory] = take([number])
    // Rewordings are proposed even for memories that nobody has confirmed.
    if (memory && memory.text !== better) note(memory, { action: 'update', text: better }, false)
  }
  return { ...progress, receipts, facts }
}
