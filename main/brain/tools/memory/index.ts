/*
 * Lets a Bot keep, change, drop and look up memories. Writing tools settle on an owner first and
 * then go through remember, with told rewording one kind of refusal; reading tools go to the store
 * and mark what they return as used. Every access by id passes through memoryOf, which limits it
 * to the owners that hold for this Bot and topic.
 */
import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'
import { type Memory, MemoryCategorySchema, MemoryNoteSchema, MemoryScopeSchema, MemoryTextSchema } from '#contract/memory/memory.ts'
import { RpcError } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { remember } from '../../services/memory/remember.ts'
import { isSameOwner, ownerFor, ownersIn } from '../../services/memory/owners.ts'
import { findMemories } from '../../services/memory/recall.ts'
import { memory as words } from '../../words/memory.ts'
import { defineTool } from '../tool.ts'

/**
 * Caps what one search returns; the answer says when there was more.
 */
const MAX_FOUND = 30

const text = MemoryTextSchema.describe('One fact in a short sentence')
const notes = {
  why: MemoryNoteSchema.optional().describe('Why it holds, if that isn\'t plain'),
  how: MemoryNoteSchema.optional().describe('How to go by it'),
}
const category = MemoryCategorySchema.nullable().describe('About the person, about their work, or how to do something')

export const tools = {
  memory_add: defineTool({
    description: words.add,
    schema: z.strictObject({ text, scope: MemoryScopeSchema, category: category.default(null), ...notes }),
    attributes: { readOnly: false },
  }, (brain, run) => async ({ scope, ...content }) => {
    const owner = ownerFor(brain, run.request.bot, run.request.topicId, scope)
    // A scope may have no owner in this topic, and then there is nowhere to keep the memory.
    if (!owner) throw new Error(words.nowhere(scope))
    return told(() => remember(brain, run, { ...owner, ...content, action: 'add', memoryId: null }))
  }),
  memory_update: defineTool({
    description: words.update,
    schema: z.strictObject({ id: IdSchema, text, category: category.optional(), ...notes }),
    attributes: { readOnly: false },
  }, (brain, run) => async ({ id, ...change }) => {
    const { scope, ownerId, category: known, why, how } = memoryOf(brain, run, id)
    // Order matters: the stored values come first and the change overrides them, so fields that
    // the model leaves out keep their value. A category of null is a change and clears it. Scope
    // and owner can't be changed here, as the schema has no such fields.
    return told(() => remember(brain, run, { scope, ownerId, category: known, why, how, ...change, action: 'update', memoryId: id }))
  }),
  memory_remove: defineTool({
    description: words.remove,
    schema: z.strictObject({ id: IdSchema }),
    attributes: { readOnly: false },
  }, (brain, run) => async ({ id }) => {
    // The old text and category go along with the removal, so the request still says what is
    // forgotten.
    const { scope, ownerId, text: forgotten, category: known } = memoryOf(brain, run, id)
    return told(() => remember(brain, run, { scope, ownerId, text: forgotten, category: known, action: 'remove', memoryId: id }))
  }),
  memory_search: defineTool({
    description: words.search,
    schema: z.strictObject({ query: z.string().trim().max(200).default('') }),
    attributes: { readOnly: true },
    parallel: true,
  }, (brain, { request: { bot, topicId } }) => async ({ query }) => {
    // Searches all owners that this topic reaches, not just one scope.
    const found = findMemories(brain, ownersIn(brain, bot, topicId), query)
    const shown = found.slice(0, MAX_FOUND)
    // Only a real query counts as use, and only for the memories shown: with 40 found, 30 are
    // marked. An empty query merely browses.
    if (query) brain.store.memories.recalled(shown.map(({ id }) => id), 'used')
    return words.found(shown, found.length > shown.length)
  }),
  memory_read: defineTool({
    description: words.read,
    schema: z.strictObject({ id: IdSchema }),
    attributes: { readOnly: true },
    parallel: true,
  }, (brain, run) => async ({ id }) => {
    const memory = memoryOf(brain, run, id)
    brain.store.memories.recalled([id], 'used')
    // Adds where the memory came from, which the search result does not fetch.
    return words.whole(memory, brain.store.memories.sources(memory).map(({ botName, conversationTitle, createdAt }) => words.source(botName, conversationTitle, createdAt)))
  }),
}

/** A Bot reaches only what it is told of in this topic: never another Bot's. */
function memoryOf(brain: Brain, { request: { bot, topicId } }: RunContext, id: string): Memory & Required<Pick<Memory, 'scope' | 'ownerId'>> {
  const memory = brain.store.memories.get(id)
  // Compares the stored owner with those of this topic; a missing memory short-circuits to
  // undefined.
  const owner = memory && ownersIn(brain, bot, topicId).find((each) => isSameOwner(each, memory))
  // An id that doesn't exist and one that belongs elsewhere give the same message, so the answer
  // does not reveal that the other exists.
  if (!owner) throw new Error(words.unknown)
  // The matched owner is spread last, which guarantees scope and ownerId to the callers.
  return { ...memory, ...owner }
}

function told(work: () => string): string {
  try {
    return work()
  } catch (error) {
    // Only the refusal of a secret is reworded for the model; other errors pass through as they
    // are. The work has to be synchronous, since a rejected promise would not be caught here.
    throw error instanceof RpcError && error.message === 'memory_secret' ? new Error(words.secret) : error
  }
}
