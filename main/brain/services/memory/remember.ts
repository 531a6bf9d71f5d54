/*
 * Turns a Bot's wish into a saved change or a pending proposal, and returns the words that the Bot
 * reads about it. What is already known or was proposed before ends early, without a new proposal.
 * Otherwise the run's circumstances decide whether the change takes effect at once, and a memory
 * saved that way is noted on the run's message.
 */
import { MAX_NOTED, memoryNoted } from '#contract/memory/noted.ts'
import type { NewMemoryProposal } from '#store/memory/memoryProposalsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { memory as words } from '../../words/memory.ts'
import { services as memoriesOf } from './index.ts'
import { services as outsideOf } from './outside.ts'

/** Notes what a Bot wants to remember, change or forget, and says what came of it. */
export function remember(brain: Brain, run: RunContext, wanted: Omit<NewMemoryProposal, 'botId' | 'messageId'>): string {
  const { store } = brain
  const { bot } = run.request
  const messageId = run.outlet.messageId ?? null
  const proposal = { ...wanted, botId: bot.id, messageId }
  // Only an addition is compared by its text with what its owner already has.
  const same = wanted.action === 'add' ? store.memories.same(wanted, wanted.text) : undefined
  if (same) return words.known(same)
  const earlier = store.memoryProposals.earlier(proposal)
  if (earlier) return earlier === 'pending' ? words.proposed : words.refusedBefore
  // The second argument says whether it may take effect without the person.
  const { memory, proposal: { status } } = memoriesOf(brain).propose(proposal, mayDecide(brain, run, proposal))
  if (status === 'pending') return words.proposed
  // Not pending and yet no memory: the wish was to forget one.
  if (!memory) return words.removed
  if (messageId) note(brain, messageId, memory)
  return words.saved(memory)
}

/** Without the person it changes only what they will see in the conversation, and nothing that they have said themselves. */
function mayDecide(brain: Brain, run: RunContext, { memoryId, messageId }: NewMemoryProposal): boolean {
  const { store } = brain
  const { bot, input } = run.request
  // A message with more than one part counts as having files.
  const hasFiles = input.some(({ message }) => message.content.length > 1)
  if ((store.bots.get(bot.id)?.memoryMode ?? 'auto') === 'ask' || messageId === null || hasFiles || outsideOf(brain).has(run)) return false
  // A new memory has no id yet; an existing one must not have been confirmed by the person.
  return memoryId === null || !store.memories.get(memoryId)?.confirmedAt
}

function note({ store }: Brain, messageId: string, { id, text }: { id: string; text: string }): void {
  const message = store.messages.get(messageId)
  const known = (message && memoryNoted(message)) ?? []
  // The earlier notes are written again with the new one. Past `MAX_NOTED` the memory is still
  // saved, only not noted.
  if (known.length < MAX_NOTED) store.messages.record(messageId, { memoryNoted: [...known, { id, text: text.slice(0, 500) }] })
}
