/*
 * Branches a direct conversation at one of the user's messages. A preview lists the files to put
 * back and gives a hash of that list; start works out the list again, and goes on only if the hash
 * still fits. The retry is then stored and carried out: files are put back, earlier messages are
 * copied into a new topic, the session is branched, and the Bot is switched over. Progress is kept
 * in the stored retry, whose conversationId is null until the topic exists, and ids derived from
 * the retry's id let a repeated step recognize its earlier work.
 */
import { join } from 'node:path'

import type { Attachment } from '#contract/attachments/attachment.ts'
import { chatAddition } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import type { RetryReceipt } from '#contract/chat/retry.ts'
import { recordedFacts } from '#contract/chat/usage.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { branchSession } from '#platform/agent/branchSession.ts'
import type { ConversationRetry } from '#store/messages/conversationRetriesRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { sessionFile } from '../../engine/sessions.ts'
import { services as checkpointsOf } from '../checkpoints/index.ts'
import { digestOf } from '../permissions/digestOf.ts'
import { services as workplaceOf } from '../workplace/index.ts'
import { filesChangedSince, pathsOf, type RunFiles } from './changedFiles.ts'

/**
 * The three ids have to belong together: the message in the conversation, and the conversation
 * with the Bot. Otherwise the retry is refused.
 */
export interface RetrySource {
  readonly botId: string
  readonly conversationId: string
  readonly messageId: string
}

/** So many messages are shown again in the new topic. What the Bot remembers reaches further. */
const MAX_SHOWN = 200
/** Facts about a message that its copy keeps. */
const KEPT_FACTS = ['forward', 'messageQuote', 'questionAnswerText']

/**
 * Lets a conversation begin anew from one of the person's messages: in a topic of its own, with the files as they were then,
 * and with the message ready to be changed and sent. Each step can be done again, so what a crash cuts off is taken up at
 * the next start.
 */
export class Retries {
  readonly #brain: Brain
  /**
   * The retries being carried out, by request id. A repeated start joins the promise found here,
   * and stopping waits for it.
   */
  readonly #active = new Map<string, Promise<RetryReceipt>>()

  constructor(brain: Brain) {
    this.#brain = brain
    // Waits for the retries that are running when the brain stops, whether they end well or not.
    brain.onStop(() => Promise.allSettled(this.#active.values()).then(() => {}))
    // Nobody waits for these. Their outcome is written to the store, where status reads it.
    for (const retry of brain.store.retries.unfinished()) void this.#carryOut(retry)
  }

  /**
   * Changes nothing. The hash has to be handed back to start, and fileCount counts paths, so a
   * file that several runs changed counts once.
   */
  async preview(source: RetrySource) {
    const files = await this.#filesOf(this.#messageOf(source))
    const { size } = pathsOf(files)
    return { hash: hashOf(source, files), restoreFiles: size > 0, fileCount: size }
  }

  async start(source: RetrySource, requestId: string, hash: string): Promise<RetryReceipt> {
    const { retries } = this.#brain.store
    // A running retry comes first, then a stored one. For a stored one, status also checks that
    // the request id was used for the same message.
    const begun = () => this.#active.get(requestId) ?? (retries.get(requestId) && this.status(source, requestId))
    const known = begun()
    if (known) return known
    const message = this.#messageOf(source)
    // The list differs if, since the preview, another run changed files or somebody edited one of
    // them.
    if (hashOf(source, await this.#filesOf(message)) !== hash) throw new RpcError(RpcErrorCodes.busy, 'retry_changed')
    // Asked once more because another call with this id may have begun during the await above.
    // Nothing is awaited between this lookup and the entry in the map, so two calls can't both
    // begin.
    return begun() ?? this.#carryOut(retries.begin(requestId, message.id))
  }

  status({ messageId }: RetrySource, requestId: string): RetryReceipt {
    const retry = this.#brain.store.retries.get(requestId)
    // A retry that doesn't exist gives undefined here, so an unknown id and the id of another
    // message's retry end in the same error.
    if (retry?.messageId !== messageId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_retry')
    return receiptOf(retry)
  }

  /** What a topic that began so is to go on with. */
  draft({ botId, conversationId }: Omit<RetrySource, 'messageId'>): { text: string; attachments: Attachment[] } | null {
    const { retries, messages, topics } = this.#brain.store
    // The draft is looked up only once the topic is known to belong to this Bot. Otherwise the
    // answer is null, as it is when there is no draft.
    const messageId = topics.get(conversationId)?.botId === botId ? retries.draftOf(conversationId) : undefined
    const message = messageId === undefined ? undefined : messages.get(messageId)
    return message ? { text: message.content, attachments: message.attachments ?? [] } : null
  }

  /**
   * Accepts a message that the user wrote in this very conversation, not one that a routine
   * triggered or that counts as a chat addition. The topic must be a direct one of this Bot and
   * not internal. Whichever condition fails, the error is the same.
   */
  #messageOf({ botId, conversationId, messageId }: RetrySource): Message {
    const { messages, topics } = this.#brain.store
    const [message, topic] = [messages.get(messageId), topics.get(conversationId)]
    const isOwn = message?.role === 'user' && message.conversationId === conversationId && !message.routineTrigger && !chatAddition(message)
    if (!isOwn || topic?.kind !== 'dm' || topic.botId !== botId || topics.isInternal(conversationId)) {
      throw new RpcError(RpcErrorCodes.invalidParams, 'retry_unavailable')
    }
    return message
  }

  /** Files can't be put back under the hands of whoever works on them. */
  async #filesOf(message: Message): Promise<RunFiles[]> {
    const isAnswering = runs(this.#brain).active.some(({ topicId, hasEnded }) => topicId === message.conversationId && !hasEnded)
    // The comparison of files is skipped when a run still answers in the topic, since the request
    // is refused below anyway.
    const files = isAnswering ? [] : await filesChangedSince(this.#brain, message)
    // Several checkpoints can share a root, so each root is asked about once.
    const roots = new Set(files.map(({ checkpoint }) => checkpoint.root))
    const busy = await Promise.all([...roots].map((root) => workplaceOf(this.#brain).isBusy(root)))
    if (isAnswering || busy.includes(true)) throw new RpcError(RpcErrorCodes.busy, 'retry_busy')
    return files
  }

  /**
   * Counts as activity of the brain from here until the retry has ended, also when it fails.
   */
  #carryOut(retry: ConversationRetry): Promise<RetryReceipt> {
    const end = this.#brain.activity.begin()
    const carriedOut = this.#finish(retry).finally(() => {
      this.#active.delete(retry.id)
      end()
    })
    // The cleanup above runs in a later microtask at the earliest, so it can't delete the entry
    // before it is set here.
    this.#active.set(retry.id, carriedOut)
    return carriedOut
  }

  /**
   * Takes a new retry and one left over from an earlier start alike; what is already done is read
   * from its conversationId. Errors are turned into a receipt instead of being thrown to the
   * caller.
   */
  async #finish(retry: ConversationRetry): Promise<RetryReceipt> {
    const { store, stopping, dataDir } = this.#brain
    try {
      const message = store.messages.get(retry.messageId)
      const botId = message && store.topics.get(message.conversationId)?.botId
      if (!botId) throw new Error('The message is gone')
      // Once the topic is stored, the files have been put back. Doing it again after a restart
      // could undo what was written since.
      if (retry.conversationId === null) await this.#restoreFiles(retry.id, message)
      // Stopping during the file work ends here, before a topic is begun. The stored retry stays
      // as it is.
      stopping.throwIfAborted()
      // Worked out afresh on each attempt. The copies get the same ids again, so they fit the
      // messages of a topic that an earlier attempt began.
      const copied = copyIds(retry.id, store.messages.list(message.conversationId, { before: message.id, limit: MAX_SHOWN }))
      const conversationId = retry.conversationId ?? this.#beginTopic(retry.id, botId, message.conversationId, copied)
      const [from, to] = [message.conversationId, conversationId].map((topicId) => join(dataDir, sessionFile(topicId, botId)))
      // Turns the map around: copy id to message becomes original id to copy id, which lets the
      // branched session refer to the copies.
      const renamed = new Map(Array.from(copied, ([id, { id: original }]) => [original, id]))
      if (from && to) await branchSession(from, to, { before: message.id, renamed })
      // Switching the topic and marking the retry as done belong together. A crash in between
      // would otherwise leave a switched topic with an unfinished retry.
      store.database.transaction(() => {
        store.topics.switchTopic(botId, conversationId)
        store.retries.update(retry.id, { state: 'done' })
      })
      this.#brain.emit('sidebar.topicsChanged', { conversationKey: `dm:${botId}` })
    } catch (error) {
      // The next start goes on with it.
      if (stopping.aborted) return receiptOf(retry)
      logFault(this.#brain, { module: 'chat', event: 'retry_failed' }, error)
      store.retries.update(retry.id, { state: 'failed' })
    }
    // Read again because the object passed in still has the old state and perhaps no
    // conversationId. If the row is gone, the receipt says failed.
    return receiptOf(store.retries.get(retry.id) ?? { ...retry, state: 'failed' })
  }

  /**
   * Goes through the checkpoints from the latest run to the earliest, one after the other, since
   * an older one expects the content that undoing the newer one leaves.
   */
  async #restoreFiles(retryId: string, message: Message): Promise<void> {
    const { restorer } = checkpointsOf(this.#brain)
    for (const { checkpoint, itemIds } of await filesChangedSince(this.#brain, message)) {
      const requestId = idOf(retryId, checkpoint.id)
      // Three cases: a restore that was never begun is started, an interrupted one is resumed, and
      // any other is taken as it stands.
      const begun = restorer.get(requestId)
      const restored = begun
        ? begun.state === 'interrupted' ? await restorer.resume(requestId, checkpoint) : begun
        : await restorer.restore(checkpoint, { requestId, expectedVersion: checkpoint.version, itemIds })
      // Sent for an interrupted restore as well, before the error below ends the retry.
      this.#brain.emit('changes.changed', { conversationKey: checkpoint.scopeKey, runId: checkpoint.runId, reason: 'turn' })
      if (restored.state === 'interrupted') throw new Error('Files could not be restored')
    }
  }

  /** The new topic with what was said before the message. */
  #beginTopic(retryId: string, botId: string, sourceId: string, copied: ReadonlyMap<string, Message>): string {
    const { store } = this.#brain
    // Topic, messages and the conversationId of the retry are written in one transaction. A crash
    // leaves either all of them or none, and the next attempt begins no second topic.
    return store.database.transaction(() => {
      const { id } = store.topics.createAlike(botId, sourceId)
      store.botSessions.set(botId, id, sessionFile(id, botId))
      for (const [copyId, message] of copied) {
        const { role, content, status, errorCode, createdAt } = message
        const facts = Object.entries(recordedFacts(message)).filter(([name]) => KEPT_FACTS.includes(name))
        // Of the recorded facts just the kept ones are copied, and a message without any gets null
        // instead of an empty object.
        const usage = facts.length > 0 ? Object.fromEntries(facts) : null
        // The copy keeps its original time and doesn't show up as unread.
        store.messages.insert({ id: copyId, conversationId: id, role, content, status, errorCode, usage, createdAt, markUnread: false })
        if (message.attachments) store.attachments.linkRetry(message.id, copyId)
      }
      // From here on a repeated attempt uses this topic and skips the files.
      store.retries.update(retryId, { conversationId: id })
      return id
    })
  }
}

/** The messages that can be shown again, under the ids of their copies. */
const copyIds = (retryId: string, messages: readonly Message[]): ReadonlyMap<string, Message> =>
  new Map(messages.filter(({ status, content, attachments }) => status !== 'streaming' && (content.trim() || attachments)).map((message) => [idOf(retryId, message.id), message]))

/**
 * The topic is named only when the retry is done, though its id is stored earlier, while the
 * session may still be missing.
 */
const receiptOf = ({ id, state, conversationId }: ConversationRetry): RetryReceipt =>
  ({ requestId: id, state, ...(state === 'done' && conversationId !== null && { conversationId }) })

/**
 * Covers the message and, in order, each checkpoint with its version and chosen items. One file
 * more or less gives another hash, and start then refuses.
 */
const hashOf = ({ messageId }: RetrySource, files: readonly RunFiles[]): string =>
  digestOf(JSON.stringify([messageId, ...files.map(({ checkpoint, itemIds }) => [checkpoint.id, checkpoint.version, itemIds])]))

/** The same for the same parts, so that what a crash cut off is found again and not done twice. */
function idOf(...parts: readonly string[]): string {
  // Lays 32 characters of the digest out as a UUID and replaces those at index 12 and 16 with the
  // version 4 and the variant 8. For example, 0123456789abcdef0123456789abcdef becomes
  // 01234567-89ab-4def-8123-456789abcdef.
  const digest = digestOf(parts.join())
  return `${digest.slice(0, 8)}-${digest.slice(8, 12)}-4${digest.slice(13, 16)}-8${digest.slice(17, 20)}-${digest.slice(20, 32)}`
}
