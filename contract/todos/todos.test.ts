import { expect, it } from 'vitest'

import { PersonalTodoMethods } from './methods.ts'
import { actionFields, PersonalTodoInputSchema, PersonalTodoToolDeclarationSchema } from './tool.ts'

const id = crypto.randomUUID()
const create = PersonalTodoMethods['personalTodos.create'].params

it.each([
  [{ dueAt: '2026-03-04', endAt: '2026-03-04' }, true],
  [{ dueAt: '2026-03-04T09:30:00+08:00', endAt: '2026-03-05' }, true],
  [{ dueAt: '2026-03-04T09:30:00+08:00', endAt: '2026-03-03' }, false],
  [{ endAt: '2026-03-04' }, false],
  [{ dueAt: '09:30' }, false],
  [{ title: '  ' }, false],
  [{ title: 'a'.repeat(501) }, false],
  [{ color: 'black' }, false],
  [{ color: null, sticker: null }, true],
])('%j can be noted: %s', (fields, isValid) => {
  // The row is spread last, so a lone endAt still meets dueAt: null and is refused.
  expect(create.safeParse({ requestId: id, title: 'Tickets', dueAt: null, ...fields }).success).toBe(isValid)
})

// For create, the foreign id and the null sourceKey are dropped, but dueAt: null stays because it
// means no day. The unknown ids is kept, so the strict schema refuses it.
it.each([
  [{ action: 'complete', id, title: null }, { action: 'complete', id }],
  [{ action: 'create', title: 'Tickets', id, dueAt: null, sourceKey: null }, { action: 'create', title: 'Tickets', dueAt: null }],
  [{ action: 'list', before: 'none', limit: null }, { action: 'list', status: 'open', limit: 30 }],
  [{ action: 'create', title: null }, undefined],
  [{ action: 'complete', id, ids: [id] }, undefined],
  [{ action: 'list', from: '2026-03-05', to: '2026-03-04' }, undefined],
])('a model that gives %j means %j', (given, meant) => {
  expect(PersonalTodoToolDeclarationSchema.pipe(PersonalTodoInputSchema).safeParse(actionFields(given)).data).toEqual(meant)
})
