/*
 * Shows system notifications about Bots and leads a click to the right place in the interface.
 * `notify` checks the target, may withhold the notice, makes room and shows it; `#keep` then ties
 * it to its events and a timer. The map `#open` holds one closing function for each Bot, and
 * replacing, limiting and disposing all go through it.
 */
import { BotNavigationSchema, type BotNavigation } from '#contract/app/navigation.ts'
import type { ShellNotification, ShellNotifications } from '#platform/shell/api.ts'

import type { Logger } from '../../log/logger.ts'
import type { Redactor } from '../../log/redactor.ts'

/**
 * Ten minutes, after which a notice that is still open gets closed.
 */
const LIFETIME_MS = 600_000
const MAX_NOTICES = 100
const MAX_BODY = 2000
const MAX_ROUTINE_BODY = 80

export interface BotNoticeRequest {
  title: string
  body: string
  botId: string
  tab?: BotNavigation['tab'] | undefined
  conversationId?: string | undefined
  messageId?: string | undefined
  routineRunId?: string | undefined
}

export interface BotNoticeResult {
  shown: boolean
  reason?: 'foreground' | 'unsupported' | 'failed'
}

export interface BotNoticeOptions {
  readonly notifications: ShellNotifications
  readonly logger: Logger
  readonly redactor: Redactor
  /** Whether the person looks at the interface already. */
  readonly foreground: () => boolean
  readonly focusBot: (target: BotNavigation) => void
}

/** System notifications about Bots; a Bot has one at a time. */
export class BotNotices {
  readonly #options: BotNoticeOptions
  /** How to close each one, the oldest first. */
  readonly #open = new Map<string, () => void>()

  constructor(options: BotNoticeOptions) {
    this.#options = options
  }

  notify({ title, body, botId, tab, conversationId, messageId, routineRunId }: BotNoticeRequest): BotNoticeResult {
    const { notifications, logger, foreground } = this.#options
    // Parsed before anything else, so a malformed target throws even when no notice would be
    // shown. Without a tab, a conversation leads to `topics` and its absence to `details`.
    const target = BotNavigationSchema.parse({
      botId,
      tab: tab ?? (conversationId ? 'topics' : 'details'),
      ...(conversationId && { conversationId }),
      ...(messageId && { messageId }),
    })
    if (foreground()) return { shown: false, reason: 'foreground' }
    if (!notifications.supported) return { shown: false, reason: 'unsupported' }
    // Closing also takes the entry out of `#open`. With 100 open and this Bot among them, 99
    // remain, and the limit below closes no other.
    this.#open.get(botId)?.()
    // A Map runs in order of insertion, and a replaced entry is deleted before it is set again, so
    // the first is the oldest.
    if (this.#open.size >= MAX_NOTICES) this.#open.values().next().value?.()
    const length = routineRunId ? MAX_ROUTINE_BODY : MAX_BODY
    try {
      // Cut only after redaction, which might not recognise half a secret.
      const notice = notifications.show({ title: this.#clean(title), body: firstCharacters(this.#clean(body), length) })
      this.#keep(notice, target)
      return { shown: true }
    } catch {
      logger.warn('system notification unavailable')
      return { shown: false, reason: 'failed' }
    }
  }

  dispose(): void {
    // Walks a copy, as each call removes its entry from the map.
    for (const close of [...this.#open.values()]) close()
  }

  #keep(notice: ShellNotification, target: BotNavigation): void {
    const { logger, focusBot } = this.#options
    const forget = (): void => {
      clearTimeout(timer)
      subscriptions.forEach((end) => end())
      // Removes the entry only while it is this notice's own, so a newer one for the same Bot
      // stays.
      if (this.#open.get(target.botId) === close) this.#open.delete(target.botId)
    }
    const close = (): void => {
      // Comes first so that the subscriptions have ended before the notice closes, and its close
      // event doesn't lead back here.
      forget()
      notice.close()
    }
    const subscriptions = [
      notice.onClose(forget),
      notice.onFailed(() => {
        logger.warn('system notification unavailable')
        forget()
      }),
      notice.onClick(() => {
        close()
        focusBot(target)
      }),
    ]
    const timer = setTimeout(close, LIFETIME_MS)
    this.#open.set(target.botId, close)
  }

  /** One line of visible text without secrets. */
  #clean(text: string): string {
    // Redaction sees the text as it came; only then does each control or format character, such as
    // a line break, become a space.
    return this.#options.redactor.redact(text).replaceAll(/[\p{Cc}\p{Cf}]/gu, ' ')
  }
}

/** Counts a character outside the first plane as one, and never cuts it in half. */
const firstCharacters = (text: string, count: number): string => Array.from(text).slice(0, count).join('')
