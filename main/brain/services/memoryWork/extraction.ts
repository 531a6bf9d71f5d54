/*
 * Turns what a person wrote in one conversation into memories. `extract` takes the unread messages
 * from `unread`, shows them to a model beside the memories already known, and hands each usable
 * candidate to `keep`, which drops it, applies it or leaves it as a proposal. The ids that `keep`
 * returns are recorded in the same transaction that moves the coverage forward, and the next call
 * starts reading behind that coverage.
 */
import * as z from 'zod'

import type { Message } from '#contract/chat/message.ts'
import { type Memory, MemoryCategorySchema, MemoryTextSchema } from '#contract/memory/memory.ts'
import type { MemoryExtraction } from '#store/memory/memoryExtractionsRepo.ts'
import type { NewMemoryProposal } from '#store/memory/memoryProposalsRepo.ts'

import type { Brain } from '../../brain.ts'
import { memoryWork as words } from '../../words/memoryWork.ts'
import { services as memoriesOf } from '../memory/index.ts'
import { person } from '../memory/owners.ts'
import { askModel, type Spent, workModels } from './askModel.ts'

const MAX_MESSAGES = 100
/** Longer ones are hardly typed: what was pasted is not what the person says. */
const MAX_MESSAGE = 2000
const MAX_KNOWN = 100
/** Fewer characters tell nothing that lasts. */
const MIN_TOLD = 20

/**
 * An unfit `category` or `replaces` becomes null instead of spoiling the whole answer, so a
 * `replaces` of 0 makes the candidate a new memory. The other fields have to fit.
 */
const CandidatesSchema = z.object({
  memories: z.array(z.object({
    text: MemoryTextSchema,
    about: z.enum(['person', 'assistant']),
    category: MemoryCategorySchema.nullable().catch(null),
    message: z.int().positive(),
    replaces: z.int().positive().nullable().catch(null),
  })).max(20),
})

/** Looks through what the person has said in a topic since the last time, and remembers what is worth it. */
export async function extract(brain: Brain, { id, botId, conversationId }: MemoryExtraction, signal: AbortSignal): Promise<void> {
  const { store } = brain
  const { memoryExtractions: extractions, memories } = store
  const bot = store.bots.get(botId)
  const { coverage, said } = unread(brain, botId, conversationId)
  const told = said.reduce((length, { content }) => length + content.length, 0)
  // Only an explicit `false` turns extraction off. Messages of 5, 6 and 8 characters make 19, so
  // no model is asked, and no coverage is written for them here.
  if (!bot || bot.archivedAt || bot.memoryExtraction === false || told < MIN_TOLD) return extractions.remove(id)

  extractions.start(id)
  const spent: Spent = { tokens: 0, costUsd: 0 }
  try {
    const [model] = await workModels(brain, { botId })
    if (!model) return
    const known = memories.list([person, { scope: 'bot', ownerId: botId }], { limit: MAX_KNOWN })
    const text = words.conversation(said.map(({ content }) => content), known.map((memory) => memory.text))
    const { memories: candidates } = await askModel(brain, model, { instructions: words.extract, text, schema: CandidatesSchema, spent }, signal)
    const accepted = candidates.flatMap(({ text: found, about, category, message, replaces }) => {
      // The model counts messages from 1: message 1 is `said[0]`, and a number beyond the list
      // drops the candidate.
      const source = said[message - 1]
      if (!source) return []
      const target = replaces === null ? undefined : known[replaces - 1]
      // A memory that is replaced keeps its owner, whatever `about` says.
      const owner = target ? ownerOf(target) : about === 'person' ? person : { scope: 'bot' as const, ownerId: botId }
      return keep(brain, { ...owner, botId, text: found, category, messageId: source.id, action: target ? 'update' : 'add', memoryId: target?.id ?? null }, target)
    })
    store.database.transaction(() => {
      extractions.finish(id, { status: 'done', coverageMessageId: coverage, ...spent })
      store.memoryDreams.recordFacts(id, accepted)
    })
  } catch (error) {
    // No coverage is passed, so a failed run doesn't mark the messages as read, yet what it spent
    // is still recorded.
    extractions.finish(id, { status: 'failed', ...spent })
    throw error
  }
}

/** The id of what was remembered without asking. */
function keep(brain: Brain, wanted: NewMemoryProposal, target: Memory | undefined): string[] {
  const { store } = brain
  // A text that redaction would change is dropped whole, not stored with gaps.
  if (store.memories.same(wanted, wanted.text) || store.memoryProposals.earlier(wanted) || store.redact(wanted.text) !== wanted.text) return []
  // What the person has confirmed is only proposed to change, even in `auto` mode.
  const mayDecide = (store.bots.get(wanted.botId)?.memoryMode ?? 'auto') === 'auto' && !target?.confirmedAt
  const { proposal } = memoriesOf(brain).propose(wanted, mayDecide)
  return mayDecide ? [proposal.id] : []
}

const ownerOf = ({ scope = 'bot', botId, ownerId = botId }: Memory) => ({ scope, ownerId })

/** What the person wrote since the topic was last read, and the message up to which it is read now. */
function unread({ store }: Brain, botId: string, conversationId: string): { coverage: string | undefined; said: Message[] } {
  const topic = store.topics.get(conversationId)
  if (topic?.kind !== 'dm') return { coverage: undefined, said: [] }
  const page = store.messages.list(conversationId, { limit: MAX_MESSAGES }).filter(({ imported }) => !imported)
  // -1 when nothing is covered yet or the covered message has left the page; the slice below then
  // starts at 0 and takes the whole page.
  const covered = page.findIndex(({ id }) => id === store.memoryExtractions.coverage(botId, conversationId))
  const isOwn = ({ role, status, botId: writer, content }: Message): boolean => role === 'user' && status === 'done' && !writer && content.length <= MAX_MESSAGE
  // Coverage is the last message of the page whoever wrote it, so those that `isOwn` leaves out
  // are passed over too.
  return { coverage: page.at(-1)?.id, said: page.slice(covered + 1).filter(isOwn) }
}
