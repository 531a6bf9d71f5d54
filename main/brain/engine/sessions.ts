import { join } from 'node:path'

import { chatAddition } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import type { Run } from '#contract/runs/run.ts'
import { beginSession, openSession, type Session } from '#platform/agent/session.ts'
import { dropOldest } from '#platform/base/dropOldest.ts'
import { type ModelMessage, userText } from '#platform/models/message.ts'

import type { Brain } from '../brain.ts'
import type { RunRequest } from './runContext.ts'

/** Sessions that stay open, so that the next message of a chat waits for no file. */
const MAX_OPEN = 12
/** How far back a session is filled from the stored messages. */
const MAX_MISSED = 100

/** Where a session is kept below the data folder. */
export const sessionFile = (topicId: string, botId: string): string => `vesk/sessions/${topicId}/${botId}.jsonl`

/** What each Bot remembers of each topic. The stored messages are the truth; a session adds how the answers came about. */
export class Sessions {
  readonly #brain: Brain
  readonly #open = new Map<string, Session>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** A session that knows every message of the topic before the run's own. */
  async open(run: Run, { input, startsTopic = false, recall = ownMemory }: Pick<RunRequest, 'input' | 'startsTopic' | 'recall'>): Promise<Session> {
    const session = await this.#find(sessionFile(run.conversationId, run.botId), startsTopic)
    const { conversationId, userMessageId, messageId } = run
    const isAsked = userMessageId !== null && input.some(({ source }) => source === userMessageId)
    if (!startsTopic) this.#catchUp(session, conversationId, (isAsked ? userMessageId : messageId) ?? undefined, recall)
    return session
  }

  /** As the last run left it. */
  openLatest(botId: string, topicId: string): Promise<Session> {
    return this.#find(sessionFile(topicId, botId), false)
  }

  forget(files: readonly string[]): void {
    for (const file of files) this.#open.delete(file)
  }

  async #find(file: string, isNew: boolean): Promise<Session> {
    const known = this.#open.get(file)
    const path = join(this.#brain.dataDir, file)
    const mask = (text: string): string => this.#brain.redactor.redact(text)
    const session = known && !known.isBroken ? known : isNew ? beginSession(path, mask) : await openSession(path, mask)
    this.#open.delete(file)
    this.#open.set(file, session)
    dropOldest(this.#open, MAX_OPEN)
    return session
  }

  /**
   * Adds the messages that the session missed: those of before its file was there, those that came in another way, and
   * replies that a crash cut off. As a rule the latest one is known, and nothing more is read.
   */
  #catchUp(session: Session, conversationId: string, before: string | undefined, recall: Recall): void {
    const known = session.sources
    for (const limit of [1, MAX_MISSED]) {
      const latest = this.#brain.store.messages.list(conversationId, { ...(before && { before }), limit })
      const lastKnown = latest.findLastIndex(({ id }) => known.has(id))
      if (lastKnown === -1 && latest.length === limit && limit < MAX_MISSED) continue
      for (const stored of latest.slice(lastKnown + 1)) {
        const message = isSaid(stored) ? recall(stored) : undefined
        if (message) session.append({ type: 'message', message, source: stored.id })
      }
      return
    }
  }
}

type Recall = NonNullable<RunRequest['recall']>

/** An addition that no run took went back to the person. */
const isSaid = (message: Message): boolean =>
  message.content.trim() !== '' && message.role !== 'error' && !['queued', 'unsent'].includes(chatAddition(message)?.state ?? '')

const ownMemory = ({ role, content }: Message): ModelMessage =>
  role === 'user' ? userText(content) : { role: 'assistant', content: [{ type: 'text', text: content }] }
