import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'

import type { Bot } from '#contract/bots/bot.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { planCompaction, summarize } from '#platform/agent/compaction.ts'
import { contextOf, contextTokens } from '#platform/agent/context.ts'
import { beginSession, type NewCompaction, type Session } from '#platform/agent/session.ts'
import { dropOldest } from '#platform/base/dropOldest.ts'
import { unlessMissing } from '#platform/base/systemError.ts'

import type { Brain } from '../../brain.ts'
import { chooseModel, isUsable, type ModelChoice, resolveModel } from '../../engine/runModel.ts'
import { runs } from '../../engine/runs.ts'
import { sessionFile } from '../../engine/sessions.ts'
import { compaction as words } from '../../words/compaction.ts'

interface Topic {
  readonly botId: string
  readonly conversationId: string
}

/** From this share of what its model can read on, a conversation counts as long. A summary is made without being asked for later. */
const LONG = 0.5
const MAX_KNOWN = 50
/** A token has at least this many bytes in a session's file. */
const BYTES_PER_TOKEN = 3

/** Shortens what a Bot has to read of a conversation when the person asks for it. */
export class Compaction {
  readonly #brain: Brain
  /** By request, with those that have ended: an answer may get lost. */
  readonly #requests = new Map<string, { readonly result: Promise<string>; readonly abort: AbortController }>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** Gives the topic that goes on from the summary. */
  compact(topic: Topic, requestId: string, fork: boolean): Promise<string> {
    const known = this.#requests.get(requestId)
    if (known) return known.result
    const { bot, model } = this.#modelOf(topic)
    const abort = new AbortController()
    const signal = AbortSignal.any([abort.signal, this.#brain.stopping])
    const end = this.#brain.activity.begin()
    const result = runs(this.#brain)
      .withSession(bot.id, topic.conversationId, (session) => this.#summarize(topic, session, model, fork, signal))
      .finally(end)
    this.#requests.set(requestId, { result, abort })
    dropOldest(this.#requests, MAX_KNOWN)
    return result
  }

  cancel(requestId: string): void {
    this.#requests.get(requestId)?.abort.abort()
  }

  async isLong(topic: Topic): Promise<boolean> {
    const { store, dataDir } = this.#brain
    const { bot, model } = this.#modelOf(topic)
    if (store.topics.contextHintRead(topic.conversationId) === keyOf(model)) return false
    const { contextWindow } = await resolveModel(this.#brain, model)
    const limit = contextWindow * LONG
    const file = await unlessMissing(stat(join(dataDir, sessionFile(topic.conversationId, bot.id))))
    if (!file || file.size < limit * BYTES_PER_TOKEN) return false
    // While a run is at work its session grows, and is looked at when that has ended.
    if (runs(this.#brain).active.some(({ topicId }) => topicId === topic.conversationId)) return false
    return runs(this.#brain).withSession(bot.id, topic.conversationId, async ({ entries }) => contextTokens(contextOf(entries)) >= limit)
  }

  dismissHint(topic: Topic, model: Pick<ModelChoice, 'provider' | 'id'> = this.#modelOf(topic).model): void {
    this.#brain.store.topics.readContextHint(topic.conversationId, keyOf(model))
  }

  async #summarize({ botId, conversationId }: Topic, session: Session, choice: ModelChoice, fork: boolean, signal: AbortSignal): Promise<string> {
    const { store, dataDir } = this.#brain
    const model = await resolveModel(this.#brain, choice)
    const { entries } = session
    // What is asked for is to make a difference, also where there would be room for more.
    const keptTokens = fork ? 0 : Math.min(model.contextWindow / 5, contextTokens(contextOf(entries)) / 3)
    const plan = planCompaction(entries, keptTokens)
    if (!plan) throw new RpcError(RpcErrorCodes.busy, 'session_unavailable')
    const written = await summarize(plan, model, words, signal)
    const entry: NewCompaction = { ...written, summary: store.redact(written.summary) }
    signal.throwIfAborted()
    if (fork) return this.#beginTopic(botId, conversationId, entry, dataDir)
    session.append(entry)
    await session.flush()
    store.topics.readContextHint(conversationId, null)
    return conversationId
  }

  /** The summary is its first message, so that the person sees what the Bot goes on from. */
  async #beginTopic(botId: string, sourceId: string, entry: NewCompaction, dataDir: string): Promise<string> {
    const { store } = this.#brain
    const messageId = randomUUID()
    const id = store.database.transaction(() => {
      const topic = store.topics.createAlike(botId, sourceId)
      store.botSessions.set(botId, topic.id, sessionFile(topic.id, botId))
      const content = entry.summary.replace(words.header, '').trim()
      store.messages.insert({ id: messageId, conversationId: topic.id, role: 'assistant', status: 'done', content, markUnread: false })
      return topic.id
    })
    const session = beginSession(join(dataDir, sessionFile(id, botId)))
    session.append({ type: 'message', message: { role: 'user', content: [{ type: 'text', text: entry.summary }] }, source: messageId })
    await session.flush()
    store.topics.switchTopic(botId, id)
    this.#brain.emit('sidebar.topicsChanged', { conversationKey: `dm:${botId}` })
    return id
  }

  #modelOf({ botId, conversationId }: Topic): { bot: Bot; model: ModelChoice } {
    const { store } = this.#brain
    const [bot, topic] = [store.bots.get(botId), store.topics.get(conversationId)]
    if (!bot || topic?.kind !== 'dm' || topic.botId !== botId || store.topics.isInternal(conversationId)) {
      throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_topic')
    }
    const model = chooseModel(this.#brain, bot, conversationId)
    // What others than models keep in mind is theirs.
    if (bot.category === 'image' || bot.kind === 'agent') throw new RpcError(RpcErrorCodes.busy, 'session_unavailable')
    if (!isUsable(this.#brain, model)) throw new RpcError(RpcErrorCodes.noModel, 'no_model')
    return { bot, model }
  }
}

const keyOf = ({ provider, id }: Pick<ModelChoice, 'provider' | 'id'>): string => JSON.stringify([provider, id])
