import { randomUUID } from 'node:crypto'

import type { InboxOrigin } from '#contract/inbox/origin.ts'
import type { ListedPersonalTodo, PersonalTodoQuery } from '#contract/todos/methods.ts'
import { type PersonalTodo, PersonalTodoSchema, type TodoStatus } from '#contract/todos/todo.ts'

import type { SqlValue } from '../base/database.ts'
import { InvalidArgumentError } from '../base/errors.ts'
import { columns, defined, insertRow, now, type Row, updateRow, type Values } from '../base/rows.ts'
import { inboxOrigin } from '../inbox/origin.ts'
import type { Store } from '../store.ts'

const todoColumns = columns(
  'id', 'title', 'dueAt', 'endAt', 'status', 'color', 'sticker', 'sourceBotId', 'sourceConversationId', 'createdAt', 'updatedAt',
)

/** What is due first comes first, and what has no day after that; what was done last is the first of the others. */
const orders = {
  open: { keys: "coalesce(due_at, '~'), created_at, id", follows: '>', order: "coalesce(due_at, '~'), created_at, id" },
  done: { keys: 'updated_at, id', follows: '<', order: 'updated_at DESC, id DESC' },
} as const

type Content = Pick<PersonalTodo, 'title' | 'dueAt' | 'color' | 'sticker' | 'endAt'>

export interface NewPersonalTodo extends Content {
  /** The same request, or the same thing of another service, is noted once. */
  requestId?: string
  sourceKey?: string | undefined
  source?: { botId: string; conversationId: string; messageId: string | undefined }
}

/** What the person wants to remember, written by themselves or noted for them by a Bot. */
export class PersonalTodosRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** `isNew` is false for one that was there; there is none when the person has deleted it since. */
  create({ requestId, sourceKey, source, ...content }: NewPersonalTodo): { todo: PersonalTodo | undefined; isNew: boolean } {
    return this.#database.transaction(() => {
      const known = this.#database.get<{ id: string }>('SELECT id FROM personal_todos WHERE request_id = ? OR source_key = ?', requestId ?? null, sourceKey ?? null)
      if (known) return { todo: this.get(known.id), isNew: false }
      const at = now()
      const [sourceBotId, sourceConversationId] = [source?.botId ?? null, source?.conversationId ?? null]
      const todo = PersonalTodoSchema.parse({ ...content, id: randomUUID(), status: 'open', sourceBotId, sourceConversationId, createdAt: at, updatedAt: at })
      insertRow(this.#database, 'personal_todos', { ...todo, requestId, sourceKey, sourceMessageId: source?.messageId })
      return { todo, isNew: true }
    })
  }

  get(id: string): PersonalTodo | undefined {
    return this.#read(this.#database.get<Row>(`SELECT ${todoColumns} FROM personal_todos WHERE id = ? AND status <> 'deleted'`, id))
  }

  /** A page goes on from where `before` stands, or stood until it was deleted. */
  list({ status, from, to, before, limit }: PersonalTodoQuery): ListedPersonalTodo[] {
    const { keys, follows, order } = orders[status]
    const rows = this.#database.all<Row>(
      `SELECT ${todoColumns}, source_message_id AS messageId FROM personal_todos
        WHERE status = '${status}'
          AND (?1 IS NULL OR coalesce(end_at, substr(due_at, 1, 10)) >= ?1)
          AND (?2 IS NULL OR substr(due_at, 1, 10) <= ?2)
          AND (?3 IS NULL OR (${keys}) ${follows} (SELECT ${keys} FROM personal_todos WHERE id = ?3))
        ORDER BY ${order} LIMIT ?4`,
      from ?? null,
      to ?? null,
      before ?? null,
      limit,
    )
    const todos = rows.flatMap(({ messageId, ...row }) => {
      const todo = this.#read(row)
      return todo ? { ...todo, origin: originOf(this.#store, todo, messageId) } : []
    })
    const last = rows.at(-1)?.id
    // A short page is the last one, so what can't be read leaves no gap.
    const isShort = typeof last === 'string' && rows.length === limit && todos.length < limit
    return isShort ? [...todos, ...this.list({ status, from, to, before: last, limit: limit - todos.length })] : todos
  }

  counts(): Record<TodoStatus, number> {
    return { open: this.#count("status = 'open'"), done: this.#count("status = 'done'") }
  }

  undatedCount(): number {
    return this.#count("status = 'open' AND due_at IS NULL")
  }

  /** Fails when it is gone, or when somebody has changed it after `unchangedSince`. */
  update(id: string, changes: Partial<Content & { status: TodoStatus }>, unchangedSince?: string): PersonalTodo {
    return this.#database.transaction(() => {
      const current = this.#current(id, unchangedSince)
      const todo = PersonalTodoSchema.parse({ ...current, ...defined(changes), updatedAt: now() })
      const { title, dueAt, endAt, color, sticker, status, updatedAt } = todo
      updateRow(this.#database, 'personal_todos', id, { title, dueAt, endAt, color, sticker, status, updatedAt })
      return todo
    })
  }

  delete(id: string, unchangedSince?: string): void {
    this.#database.transaction(() => {
      this.#current(id, unchangedSince)
      updateRow(this.#database, 'personal_todos', id, forgotten)
    })
  }

  #current(id: string, unchangedSince = '~'): PersonalTodo {
    const todo = this.get(id)
    if (!todo) throw new InvalidArgumentError('personal_todo_gone')
    if (todo.updatedAt > unchangedSince) throw new InvalidArgumentError('personal_todo_changed')
    return todo
  }

  #count(condition: string): number {
    return this.#database.get<{ count: number }>(`SELECT count(*) AS count FROM personal_todos WHERE ${condition}`)?.count ?? 0
  }

  #read(row: Row | undefined): PersonalTodo | undefined {
    if (!row) return undefined
    const { data } = PersonalTodoSchema.safeParse(row)
    if (!data) this.#store.passedOver('personalTodos')
    return data
  }

  get #database() {
    return this.#store.database
  }
}

/** Its days stay: a page may go on from there. */
const forgotten: Values = { status: 'deleted', title: '', color: null, sticker: null, sourceBotId: null, sourceConversationId: null, sourceMessageId: null }

/** Where a Bot noted it; of what the person wrote every part is null. */
export function originOf(store: Store, { sourceBotId, sourceConversationId }: PersonalTodo, messageId: SqlValue | undefined): InboxOrigin {
  return inboxOrigin(store, { botId: sourceBotId, conversationId: sourceConversationId, messageId: typeof messageId === 'string' ? messageId : null })
}
