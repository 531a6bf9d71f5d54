import { actionFields, PersonalTodoInputSchema, PersonalTodoToolDeclarationSchema } from '#contract/todos/tool.ts'

import { services as todosOf } from '../../services/personalTodos/index.ts'
import { personalTodos as words } from '../../words/personalTodos.ts'
import { defineTool } from '../tool.ts'

export const tools = {
  personal_todo: defineTool({
    description: 'The person’s own to-do list. "create" notes something for them, with a day or a time with its offset where there is one; "list" reads the list, "complete" and "reopen" tick an item. Use it when they ask to be reminded or to note something, and never for your own plan.',
    schema: PersonalTodoToolDeclarationSchema.pipe(PersonalTodoInputSchema),
    prepare: actionFields,
    attributes: { readOnly: false },
  }, (brain, run) => async (input) => {
    const todos = todosOf(brain)
    const { bot, topicId } = run.request
    switch (input.action) {
      case 'create': {
        const { action: _, dueAt = null, ...content } = input
        const { todo, isNew } = todos.create({ ...content, dueAt, source: { botId: bot.id, conversationId: topicId, messageId: run.outlet.messageId } })
        return todo ? words.noted(todo, isNew) : words.deleted
      }
      case 'list':
        return words.listed(brain.store.personalTodos.list(input), input.limit)
      case 'complete':
        return words.changed(todos.setStatus(input.id, 'done', { botId: bot.id }))
      case 'reopen':
        return words.changed(todos.setStatus(input.id, 'open', { botId: bot.id }))
    }
  }),
}
