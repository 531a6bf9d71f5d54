import type { Memory, MemoryOwner, MemoryScope } from '#contract/memory/memory.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { memory as words } from '../../words/memory.ts'
import { ownersIn } from './owners.ts'

/** So many characters tell of each: a Bot reads them with every conversation, whatever that is about. */
const BUDGETS: Readonly<Record<MemoryScope, number>> = { user: 3000, bot: 4000, group: 3000, project: 4000 }
const MAX_READ = 200

/** What a Bot is told of its memories when a run begins; the rest it can look up. */
export function recall(brain: Brain, { request: { bot, topicId }, outlet }: RunContext): string {
  const { store } = brain
  const parts = ownersIn(brain, bot, topicId).map((owner) => newest(brain, owner)).filter(({ memories }) => memories.length > 0)
  if (parts.length === 0) return ''
  const ids = parts.flatMap(({ memories }) => memories.map(({ id }) => id))
  store.memories.recalled(ids, 'injected')
  if (outlet.messageId) store.messages.record(outlet.messageId, { memoryIds: ids })
  return [words.notice, ...parts.map(({ owner, memories, left }) => words.part(owner.scope, memories.map(words.line), left))].join('\n\n')
}

function newest({ store }: Brain, owner: MemoryOwner): { owner: MemoryOwner; memories: Memory[]; left: number } {
  const known = store.memories.list([owner], { limit: MAX_READ }).filter(holds)
  let room = BUDGETS[owner.scope]
  const memories = known.filter((memory) => {
    const { length } = words.line(memory)
    if (length > room) return false
    room -= length
    return true
  })
  return { owner, memories, left: known.length - memories.length }
}

const holds = ({ expiresAt }: Memory): boolean => !expiresAt || Date.parse(expiresAt) > Date.now()

/** Those that name the words of a query, the ones with most of them first; the newest when there are none. */
export function findMemories(brain: Brain, owners: readonly MemoryOwner[], query: string): Memory[] {
  const terms = query.toLowerCase().split(/[\s\p{P}]+/u).filter(Boolean)
  const known = owners.flatMap((owner) => brain.store.memories.list([owner], { limit: 1000 })).filter(holds)
  const hits = known.map((memory) => {
    const text = [memory.text, memory.why, memory.how].join('\n').toLowerCase()
    return { memory, count: terms.filter((term) => text.includes(term)).length }
  })
  return hits.filter(({ count }) => count > 0 || terms.length === 0).toSorted((a, b) => b.count - a.count).map(({ memory }) => memory)
}
