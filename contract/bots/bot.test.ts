/*
 * Checks the limits of the two Bot schemas by parsing small variations of one valid record: what a
 * stored Bot defaults to and refuses, and which fields a patch cannot touch.
 */
import { describe, expect, it } from 'vitest'

import { BotPatchSchema, BotSchema } from './bot.ts'

const at = new Date(0).toISOString()
/**
 * Leaves out category on purpose, since the default is tested with it. It has to stay valid, or
 * the refusals below would pass for the wrong reason.
 */
const bot = {
  id: crypto.randomUUID(),
  name: 'Ada',
  isMain: false,
  avatarShape: 'round',
  avatarColor: 'blue',
  avatarEyes: 'dots',
  modelProvider: null,
  modelId: null,
  thinkingLevel: 'medium',
  systemPrompt: '',
  createdAt: at,
  updatedAt: at,
}

describe('a Bot', () => {
  it('chats unless it says otherwise', () => {
    expect(BotSchema.parse(bot).category).toBe('chat')
  })

  it.each([
    { role: { id: 'Backend', version: 1 } },
    { role: { id: 'backend--dev', version: 1 } },
    { role: { id: '-dev', version: 1 } },
    { role: { id: 'backend-dev', version: 0 } },
    { quickPrompts: ['a', 'b', 'c', 'd'] },
    { quickPrompts: [' '] },
    { description: 'a'.repeat(4001) },
    { permissionOverrides: { confirmEverySend: false } },
  ])('is refused with %j', (part) => {
    expect(BotSchema.safeParse({ ...bot, ...part }).success).toBe(false)
  })
})

describe('a change to a Bot', () => {
  it('says nothing about what it leaves out', () => {
    expect(BotPatchSchema.parse({})).toEqual({})
  })
  // The blank name trims to nothing; the other keys are unknown to the strict patch schema.
  it.each([{ category: 'image' }, { isMain: true }, { kind: 'agent' }, { name: '  ' }, { archivedAt: null }])(
    'cannot be %j',
    (patch) => {
      expect(BotPatchSchema.safeParse(patch).success).toBe(false)
    },
  )
})
