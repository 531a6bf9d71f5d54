import type { InboxRow, InboxSource, ItemOf } from '../inbox/source.ts'
import type { Store } from '../store.ts'
import { originOf } from './personalTodosRepo.ts'

/** What the person still wants to do. */
export const todoInboxSource = {
  select: "SELECT 'personal_todo' AS kind, id, created_at AS at, coalesce(source_message_id, '') AS messageId FROM personal_todos WHERE status = 'open'",
  counts: { personal_todo: "SELECT count(*) AS count FROM personal_todos WHERE status = 'open'" },
  item(store: Store, { id, messageId }: InboxRow): ItemOf<'personal_todo'> {
    const todo = store.personalTodos.get(id)
    if (!todo) throw new Error('personal_todo_inbox_unavailable')
    return { todo, origin: originOf(store, todo, messageId) }
  },
} satisfies InboxSource
