/*
 * Maps a pair of topic and Bot to the path of a session file. Before a path is stored, `set` makes
 * sure that the Bot takes part in the topic; `get`, `list` and `remove` work on the stored rows
 * without that check.
 */
import { IdSchema } from '#contract/common/id.ts'
import { type Page, PageSchema } from '#contract/common/page.ts'

import { refuse } from '../base/errors.ts'
import { defaultPageLimit } from '../base/page.ts'
import { columns } from '../base/rows.ts'
import type { Store } from '../store.ts'

/**
 * The field names must match what `columns` makes of them in `list`: "veskSessionFile" is read
 * from `vesk_session_file`.
 */
export interface BotSession {
  botId: string
  veskSessionFile: string
}

/** The agent session file of each Bot in each topic; in a group every member has its own. */
export class BotSessionsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(botId: string, topicId: string): string | undefined {
    return this.#database.get<{ file: string }>(
      'SELECT vesk_session_file AS file FROM bot_sessions WHERE conversation_id = ? AND bot_id = ?',
      topicId,
      botId,
    )?.file
  }

  /**
   * Setting a second file for the same pair replaces the path of the first.
   */
  set(botId: string, topicId: string, file: string): void {
    IdSchema.parse(botId)
    IdSchema.parse(topicId)
    if (!file) refuse('Empty session path')
    const topic = this.#store.topics.get(topicId)
    // A direct topic belongs to one Bot; any other needs a membership that hasn't ended. For an
    // unknown topic the group id is null, and since `group_id = NULL` matches no row, it is
    // refused as well.
    const member =
      topic?.kind === 'dm'
        ? topic.botId === botId
        : this.#database.get(
            'SELECT 1 FROM group_members WHERE group_id = ? AND bot_id = ? AND left_at IS NULL',
            topic?.groupId ?? null,
            botId,
          )
    if (!member) refuse('Session Bot does not belong to conversation')
    this.#database.run(
      `INSERT INTO bot_sessions (conversation_id, bot_id, vesk_session_file) VALUES (?, ?, ?)
      ON CONFLICT (conversation_id, bot_id) DO UPDATE SET vesk_session_file = excluded.vesk_session_file`,
      topicId,
      botId,
      file,
    )
  }

  /** In the order of the Bots' ids, which is what a page goes on from. */
  list(topicId: string, page: Page = {}): BotSession[] {
    // `before` holds the last Bot id of the previous page, though this list ascends and goes on
    // with greater ids. Without it the empty text sorts before every id, so the list starts at the
    // beginning.
    const { before: after = '', limit = defaultPageLimit } = PageSchema.parse(page)
    return this.#database.all<BotSession>(
      `SELECT ${columns('botId', 'veskSessionFile')} FROM bot_sessions
      WHERE conversation_id = ? AND bot_id > ? ORDER BY bot_id LIMIT ?`,
      topicId,
      after,
      limit,
    )
  }

  /**
   * The result tells whether there was an entry; the file itself isn't touched.
   */
  remove(botId: string, topicId: string): boolean {
    return this.#database.run('DELETE FROM bot_sessions WHERE conversation_id = ? AND bot_id = ?', topicId, botId) > 0
  }

  get #database() {
    return this.#store.database
  }
}
