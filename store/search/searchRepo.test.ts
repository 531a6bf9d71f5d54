import { beforeEach, expect, test } from 'vitest'

import { createBot, createTestStore } from '../testStore.ts'
import type { Store } from '../store.ts'
import { SearchRepo } from './searchRepo.ts'
import { buildSnippet } from './snippet.ts'

let store: Store
let search: SearchRepo
let topicId: string
beforeEach(() => {
  const created = createTestStore()
  store = created.store
  search = new SearchRepo(store)
  topicId = store.topics.ensureDm(store.bots.ensureMainBot().id).id
  return created.dispose
})

const say = (content: string, conversationId = topicId) => store.messages.create({ conversationId, role: 'user', content, status: 'done' })

/** All pages of one search, to prove that every hit comes once. */
function findAll(query: string, limit?: number): string[] {
  const found: string[] = []
  let cursor: string | undefined
  do {
    const page = search.query({ query, limit, cursor })
    found.push(...page.messages.map(({ content }) => content))
    cursor = page.nextCursor ?? undefined
  } while (cursor !== undefined)
  return found
}

test.each([
  ['the index', 'tide'],
  ['a walk, for a short query', 'ti'],
  ['a walk, for Chinese of one character', '潮'],
])('messages are found newest first by %s', (_, query) => {
  for (const text of ['One tide 潮', 'nothing', 'Two TIDEs 潮', 'Three tides 潮']) say(text)
  expect(findAll(query, 1)).toEqual(['Three tides 潮', 'Two TIDEs 潮', 'One tide 潮'])
})

test('a common word is found by a walk in pages', () => {
  store.database.transaction(() => {
    for (let number = 0; number < 450; number++) say(`common ${number}`)
  })
  expect(new Set(findAll('common', 200)).size).toBe(450)
})

test('wildcards and quotes are only characters', () => {
  for (const text of ['100% sure', '100 sure', 'a "quoted" word']) say(text)
  expect(findAll('0%')).toEqual(['100% sure'])
  expect(findAll('"quoted"')).toEqual(['a "quoted" word'])
})

test('Bots and topics come with the first page, what is put away does not', () => {
  say('Harbour plans')
  const { bots, topics, conversations } = search.query({ query: 'vesk' })
  expect([bots.length, topics, conversations]).toEqual([1, [], []])
  expect(search.query({ query: 'harbour' })).toMatchObject({ topics: [{ id: topicId, title: 'Harbour plans' }], conversations: [{ id: topicId }] })
  store.topics.archive(topicId)
  expect(search.query({ query: 'harbour' })).toMatchObject({ topics: [], messages: [] })
})

test('an excerpt shows the match within bounds', () => {
  const text = `${'before '.repeat(150)}the Match${' after'.repeat(600)}`
  expect(buildSnippet(text, 'match')).toMatch(/^….* the Match .*…$/)
  expect(buildSnippet(text, 'match').length).toBeLessThanOrEqual(202)
  expect(buildSnippet('İ'.repeat(3) + ' match', 'match')).toBe('İİİ match')
  expect(buildSnippet('```js\nlet  a\n```', 'let')).toBe('let a')
})

test('groups are found by name, archived ones included', () => {
  const { id } = store.groups.create({ name: 'Harbour team', botIds: [createBot(store).id, createBot(store).id] })
  const archived = store.groups.setArchived(id, true)
  expect(search.query({ query: 'HARBOUR' }).groups).toEqual([archived])
  expect(search.query({ query: 'team of' }).groups).toEqual([])
})
