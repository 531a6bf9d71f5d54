/*
 * Runs SearchRepo.query and buildSnippet against a new test store for each test. Messages are
 * written through the store and then searched, so the tests cover the whole path from stored text
 * to excerpt. Two ways of searching have to agree: the index, and the one used while a row in
 * chat_search_rebuild says that the index isn't ready. Several tests run a query, call setPending
 * and run it again, expecting the same hits in the same order.
 */
import { beforeEach, expect, test } from 'vitest'

import { createBot, createTestStore } from '../testStore.ts'
import type { Store } from '../store.ts'
import { SearchRepo } from './searchRepo.ts'
import { buildSnippet } from './snippet.ts'

let store: Store
let search: SearchRepo
let topicId: string
beforeEach((test) => {
  store = createTestStore(test)
  search = new SearchRepo(store)
  topicId = store.topics.ensureDm(store.bots.ensureMainBot().id).id
})

/**
 * The default topic is worked out at each call, so it is the one that beforeEach has just made.
 */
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

/**
 * From here until the row is deleted, searches have to do without the index.
 */
const setPending = (): void => store.database.execute("INSERT INTO chat_search_rebuild (id, phase) VALUES (1, 'replaying')")

// A limit of 1 makes every hit a page of its own, so each step depends on a cursor. For "tide" two
// texts are expected, as "Three ti" lacks it and "TIDEs" matches in lower case; for "ti" and "t"
// there are three.
test.each(['tide', 'ti', 't', '潮水来', '潮水', '潮'])('"%s" is found newest first, by the index and while that is not ready', (query) => {
  for (const text of ['One tide 潮水来', 'nil', 'Two TIDEs 潮水来了', 'Three ti 潮水来']) say(text)
  const expected = ['Three ti 潮水来', 'Two TIDEs 潮水来了', 'One tide 潮水来'].filter((text) => text.toLowerCase().includes(query))
  expect(findAll(query, 1)).toEqual(expected)
  setPending()
  expect(findAll(query, 1)).toEqual(expected)
})

// Stored in the order 5, 1, 3, 2, 4. Hours apart, the time decides: 5, 4, 3, 2, 1. Within one
// second the fractions don't count and the last stored comes first: 4, 2, 3, 1, 5.
test.each([
  ['hours', '2026-01-01T0*:00:00.000Z', [5, 4, 3, 2, 1]],
  ['one second', '2026-01-01T00:00:00.*00Z', [4, 2, 3, 1, 5]],
])('a page can be gone on from by the other way, also among old messages of %s that were stored last', (_span, time, order) => {
  for (const number of [5, 1, 3, 2, 4]) {
    store.messages.create({ conversationId: topicId, role: 'user', content: `common ${number}`, status: 'done', createdAt: time.replace('*', `${number}`) })
  }
  // Five hits make pages of 2, 2 and 1. The first and third come by the index, the second without
  // it, so a cursor from either way has to be understood by the other.
  const first = search.query({ query: 'common', limit: 2 })
  setPending()
  const second = search.query({ query: 'common', limit: 2, cursor: first.nextCursor ?? '' })
  store.database.execute('DELETE FROM chat_search_rebuild')
  const third = search.query({ query: 'common', limit: 2, cursor: second.nextCursor ?? '' })
  const found = [first, second, third].flatMap(({ messages }) => messages.map(({ content }) => content))
  expect(found).toEqual(order.map((number) => `common ${number}`))
  expect(third.nextCursor).toBeNull()
})

test('many messages are paged through, each once', () => {
  store.database.transaction(() => {
    for (let number = 0; number < 450; number++) say(`common ${number}`)
  })
  // With a limit of 200 the 450 hits take three pages: 200, 200 and 50.
  for (const query of ['common', 'co']) expect(new Set(findAll(query, 200)).size).toBe(450)
  setPending()
  expect(new Set(findAll('common', 200)).size).toBe(450)
})

test('wildcards, quotes and control characters are only characters', () => {
  for (const text of ['100% sure', '100 sure', 'a "quoted" word', 'a\0word']) say(text)
  // As a wildcard, the percent sign would let "100 sure" match too.
  expect(findAll('0%')).toEqual(['100% sure'])
  expect(findAll('"quoted"')).toEqual(['a "quoted" word'])
  // The query is searched with a blank for the NUL, yet the excerpt is cut from the stored text
  // and still has it.
  expect(findAll('a\0w')).toEqual(['a\0word'])
})

test('Bots and topics come with the first page, what is put away does not', () => {
  say('Harbour plans')
  const { bots, topics, conversations } = search.query({ query: 'vesk' })
  expect([bots.length, topics, conversations]).toEqual([1, [], []])
  // The topic has taken its title from its first message, so it is found by name and also as the
  // owner of a hit.
  expect(search.query({ query: 'harbour' })).toMatchObject({ topics: [{ id: topicId, title: 'Harbour plans' }], conversations: [{ id: topicId }] })
  store.topics.archive(topicId)
  expect(search.query({ query: 'harbour' })).toMatchObject({ topics: [], messages: [] })
})

test('an excerpt shows the match within bounds', () => {
  const text = `${'before '.repeat(150)}the Match${' after'.repeat(600)}`
  expect(buildSnippet(text, 'match')).toMatch(/^….* the Match .*…$/)
  // 200 characters of text and an ellipsis at either end.
  expect(buildSnippet(text, 'match').length).toBeLessThanOrEqual(202)
  // Lower-casing "İ" makes the text longer, so the match can't be placed and the excerpt starts at
  // the beginning.
  expect(buildSnippet('İ'.repeat(3) + ' match', 'match')).toBe('İİİ match')
  expect(buildSnippet('```js\nlet  a\n```', 'let')).toBe('let a')
})

test('groups are found by name, archived ones included', () => {
  const { id } = store.groups.create({ name: 'Harbour team', botIds: [createBot(store).id, createBot(store).id] })
  const archived = store.groups.setArchived(id, true)
  expect(search.query({ query: 'HARBOUR' }).groups).toEqual([archived])
  expect(search.query({ query: 'team of' }).groups).toEqual([])
})
