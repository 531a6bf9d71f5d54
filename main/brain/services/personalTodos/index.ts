import type { NewPersonalTodo } from '#store/todos/personalTodosRepo.ts'
import type { PersonalTodoUpdate } from '#contract/todos/methods.ts'
import type { PersonalTodo, TodoStatus } from '#contract/todos/todo.ts'

import { type Brain, defineService } from '../../brain.ts'
import { localDue } from './localDue.ts'

type Change = 'created' | 'updated' | 'completed' | 'reopened' | 'deleted'

/** The person's todos, as they and their Bots change them. */
class PersonalTodos {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
  }

  create(todo: NewPersonalTodo): { todo: PersonalTodo | undefined; isNew: boolean } {
    const created = this.#store.create({ ...todo, dueAt: localDue(todo.dueAt) })
    if (created.isNew) this.#changed('created', todo.source?.botId)
    return created
  }

  update({ id, unchangedSince, ...content }: PersonalTodoUpdate): PersonalTodo {
    // An untouched time stays as it was written, also on a journey.
    const dueAt = this.#store.get(id)?.dueAt === content.dueAt ? content.dueAt : localDue(content.dueAt)
    const todo = this.#store.update(id, { ...content, dueAt }, unchangedSince)
    this.#changed('updated')
    return todo
  }

  setStatus(id: string, status: TodoStatus, { unchangedSince, botId }: { unchangedSince?: string | undefined; botId?: string } = {}): PersonalTodo {
    const todo = this.#store.update(id, { status }, unchangedSince)
    this.#changed(status === 'done' ? 'completed' : 'reopened', botId)
    return todo
  }

  delete(id: string, unchangedSince?: string): void {
    this.#store.delete(id, unchangedSince)
    this.#changed('deleted')
  }

  get #store() {
    return this.#brain.store.personalTodos
  }

  /** What the person does stands with the lead Bot, as everything that concerns no other. */
  #changed(reasonCode: Change, botId = this.#brain.store.bots.getMain()?.id): void {
    // Without a `botId` and without a lead Bot there is nobody to file the entry under, so it is
    // left out; the event goes out all the same.
    if (botId) this.#brain.store.audit.append({ botId, kind: 'personal_todo.changed', detail: { reasonCode } })
    this.#brain.emit('inbox.changed', {})
  }
}

export const services = defineService((brain) => new PersonalTodos(brain))
