/*
 * Stores and reads the notices of conversations, with dependency notices in the same table under a
 * kind of their own. Saving validates a notice against its schema and writes it as JSON; reading
 * validates it again, so a row that no longer fits is reported to the store and skipped. The
 * public methods choose the schema and the kind, while the private ones share the SQL, the paging
 * and the parsing.
 */
import type * as z from 'zod'

import type { Page } from '#contract/common/page.ts'
import { type ChatDependencyNotice, ChatDependencyNoticeSchema, type ChatNotice, ChatNoticeSchema } from '#contract/notices/notice.ts'

import { type Filter, readPage } from '../base/page.ts'
import { insertRow, readJson, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

/**
 * The kind column of every dependency notice holds this, and the other methods use it to keep the
 * two sorts apart.
 */
const DEPENDENCY = 'dependency'

/** What conversations tell between their messages. A notice that changes is stored whole again, under its id. */
export class NoticesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  save(notice: ChatNotice): void {
    // A notice that doesn't fit its schema throws here, before anything is written.
    this.#save(notice.kind, ChatNoticeSchema.parse(notice))
  }

  saveDependency(notice: ChatDependencyNotice): void {
    this.#save(DEPENDENCY, ChatDependencyNoticeSchema.parse(notice))
  }

  get(id: string): ChatNotice | undefined {
    // The id of a dependency notice finds nothing here, as its JSON follows another schema.
    const row = this.#store.database.get<Row>('SELECT id, notice FROM chat_notices WHERE id = ? AND kind <> ?', id, DEPENDENCY)
    // An unreadable row leaves the list empty, so the caller gets undefined just as for an unknown
    // id.
    return row && this.#read(ChatNoticeSchema, [row])[0]
  }

  /** Newest first. */
  list(conversationId: string, page?: Page): ChatNotice[] {
    // A filter compares for equality, so "not a dependency" is put as a comparison that must equal
    // 0. For 'auto_check' the inner comparison gives 0 and the row stays; for 'dependency' it
    // gives 1 and the row drops out.
    return this.#read(ChatNoticeSchema, this.#page(conversationId, [`kind = '${DEPENDENCY}'`, 0], page))
  }

  /** Checks that nobody ended. */
  runningChecks(): ChatNotice[] {
    // Written as in the index.
    const sql = "SELECT id, notice FROM chat_notices WHERE kind = 'auto_check' AND notice ->> '$.status' = 'running'"
    return this.#read(ChatNoticeSchema, this.#store.database.all<Row>(sql))
  }

  listDependencies(conversationId: string, page?: Page): ChatDependencyNotice[] {
    return this.#read(ChatDependencyNoticeSchema, this.#page(conversationId, ['kind', DEPENDENCY], page))
  }

  #page(conversationId: string, kind: Filter, page: Page = {}): Row[] {
    // The kind is filtered in SQL and not after reading, so notices of the other sort don't use up
    // places on a page.
    return readPage(this.#store.database, { table: 'chat_notices', columns: 'id, notice', timeColumn: 'created_at', page, filters: [['conversation_id', conversationId], kind] })
  }

  #save(kind: string, notice: ChatNotice | ChatDependencyNotice): void {
    const { id, conversationId, createdAt } = notice
    // On a conflict only the JSON is replaced. The columns for conversation, kind and time keep
    // their first values, so a notice holds its place in the list even if a later version carries
    // another createdAt.
    insertRow(this.#store.database, 'chat_notices', { id, conversationId, kind, notice: JSON.stringify(notice), createdAt }, 'ON CONFLICT (id) DO UPDATE SET notice = excluded.notice')
  }

  /** One that can't be read, such as a newer version's, is left out. */
  #read<Notice>(schema: z.ZodType<Notice>, rows: readonly Row[]): Notice[] {
    // Rows are dropped after the page was read, so a page can come back shorter than asked for
    // without being the last.
    return rows.flatMap((row) => {
      const notice = readJson(schema, row.notice)
      if (!notice) this.#store.passedOver(`notices.${row.id}`)
      // flatMap flattens the empty array away, which removes the row from the result.
      return notice ?? []
    })
  }
}
