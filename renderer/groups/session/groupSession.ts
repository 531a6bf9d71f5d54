import type { Message } from '#contract/chat/message.ts'

import { ConversationSession, type Route, type SessionOptions } from '../../chat/session/conversationSession.ts'
import { type ConversationControls, keepControllers } from '../../chat/session/controllers.ts'
import { addition, filesOf, patienceFor, type RunTarget } from '../../chat/session/delivery.ts'
import { chatReadCache } from '../../chat/session/readCache.ts'
import type { Outgoing } from '../../common/composerDrafts.ts'

/** Which topic of a group: one that there is, or a new one that has no message yet. */
export type GroupTarget = { groupId: string } & ({ topicId: string } | { draftId: string })

/** Whom a message of the person is for. */
export interface Recipients {
  /** The work that it is added to. */
  run?: RunTarget | undefined
  /** The member that it names, when it is added to a run. */
  targetBotId?: string | undefined
  /** The members that the person chose from the list. */
  mentions: readonly string[]
}

/** One conversation with a group of Bots. */
export class GroupSession extends ConversationSession {
  readonly #target: GroupTarget
  /** The topic that begins with the first message. */
  #beginning: Promise<string> | undefined

  constructor(target: GroupTarget, options: SessionOptions) {
    super(options)
    this.#target = target
    if ('topicId' in target) this.patch({ conversationId: target.topicId })
  }

  readonly send = (outgoing: Outgoing, { run, targetBotId, mentions }: Recipients): Promise<boolean> =>
    this.deliver(outgoing, run, async () => {
      const added = run && (await this.#addToRun(outgoing, run, targetBotId))
      if (added) this.put(added)
      else await this.#sendAlone(outgoing, mentions)
    })

  protected override get topicId(): string | undefined {
    return this.getSnapshot().conversationId
  }

  protected override get isDraft(): boolean {
    return this.topicId === undefined
  }

  protected override matches({ conversationId }: Route): boolean {
    return conversationId !== undefined && conversationId === this.topicId
  }

  protected override async readPage(limit: number, signal: AbortSignal, before?: string): Promise<Message[]> {
    const { topicId } = this
    if (topicId === undefined) return []
    const params = { groupId: this.#target.groupId, topicId, limit, before }
    return chatReadCache(this.peer).read(
      'history',
      JSON.stringify(params),
      (reading) => this.peer.call('groups.topics.history', params, { signal: reading }),
      signal,
    )
  }

  /** The group's own record tells of its topic. */
  protected override async readTopic(): Promise<void> {}

  protected override listen(): readonly (() => void)[] {
    return [
      ...super.listen(),
      // The cards of plans change without a run.
      this.peer.on('groups.changed', ({ groupId }) => {
        if (groupId === this.#target.groupId && !this.isDraft) this.refresh()
      }),
    ]
  }

  #addToRun(outgoing: Outgoing, { botId, topicId: conversationId, runId, mode }: RunTarget, targetBotId: string | undefined): Promise<Message | undefined> {
    const { id: requestId, text } = outgoing
    const place = { groupId: this.#target.groupId, conversationId, botId, requestId }
    return addition(
      () => this.peer.call('groups.append', { ...place, runId, mode, text, targetBotId, ...filesOf(outgoing) }, patienceFor(outgoing)),
      () => this.peer.call('groups.appendStatus', place),
    )
  }

  async #sendAlone(outgoing: Outgoing, mentions: readonly string[]): Promise<void> {
    const { id, text, replyTo } = outgoing
    const topicId = this.topicId ?? (await this.#begin())
    this.takeReceipt(
      await this.peer.call('chat.send', {
        groupId: this.#target.groupId,
        topicId,
        text,
        clientMessageId: id,
        ...filesOf(outgoing),
        ...(replyTo && { replyToMessageId: replyTo.id }),
        ...(mentions.length > 0 && { mentions: [...mentions] }),
      }, patienceFor(outgoing)),
    )
  }

  /** One topic, however many messages wait for it. */
  #begin(): Promise<string> {
    const create = async (): Promise<string> => {
      const { groupId } = this.#target
      const requestId = 'draftId' in this.#target ? this.#target.draftId : undefined
      try {
        const { conversationId } = await this.peer.call('groups.topics.create', { groupId, requestId, selection: this.getSnapshot().beginning.workplace })
        this.patch({ conversationId })
        return conversationId
      } finally {
        this.#beginning = undefined
      }
    }
    return (this.#beginning ??= create())
  }
}

export type GroupController = Pick<GroupSession, ConversationControls | 'send'>

export const groupTargetKey = (target: GroupTarget): string => JSON.stringify(target)

export const groupController = keepControllers(groupTargetKey, (target: GroupTarget, options): GroupController => new GroupSession(target, options))
