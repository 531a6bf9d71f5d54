/*
 * Writes to-do entries as lines with a tick box, title, dates and id, so that a model can read the
 * list and name an entry in a later call.
 */
import type { PersonalTodo } from '#contract/todos/todo.ts'

const line = ({ id, title, dueAt, endAt, status }: PersonalTodo): string =>
  `${status === 'done' ? '[x]' : '[ ]'} ${title}${dueAt ? ` (${[dueAt, endAt].filter(Boolean).join(' to ')})` : ''} id: ${id}`

/** What a model reads about the person's to-do list. */
export const personalTodos = {
  noted: (todo: PersonalTodo, isNew: boolean): string => `${isNew ? 'Noted' : 'It was on the list already'}: ${line(todo)}`,
  deleted: 'The person has deleted this one before, so it was not noted again.',
  changed: (todo: PersonalTodo): string => `Now: ${line(todo)}`,
  listed: (todos: readonly PersonalTodo[], limit: number): string => {
    if (todos.length === 0) return 'Nothing there.'
    // A full page can't tell whether it was the last, hence "may"; the last id shown is where the
    // next call continues.
    const more = todos.length === limit ? `\nThere may be more: list again with before ${todos.at(-1)?.id}.` : ''
    return todos.map(line).join('\n') + more
  },
}
