/*
 * Builds a store of a chosen size in a temporary folder, for benchmarks that compare sizes. One
 * busy Bot with a long topic is the same in each store, while the topics of forty other Bots grow
 * with the number of messages. Helper functions put together SQL in which a running number decides
 * ids, times and texts, so that SQLite makes the rows itself. The busy Bot's rows go in the
 * ordinary way, the others in bulk. Disposing of the result closes the store and deletes its
 * folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { openStore, type Store } from '#store/store.ts'
import { createBot } from '#store/testStore.ts'

/** What stays the same while everything around it grows. */
export interface Chats extends Disposable {
  store: Store
  /** A Bot with 5,000 topics. */
  busyBotId: string
  /** One of its topics, with 2,000 messages. */
  longTopicId: string
}

const topicsOfBusyBot = 5_000
const messagesOfLongTopic = 2_000
const messagesOfTopic = 50
const otherBots = 40
const pieces = 20_000

/** Chats in Chinese and English, made by SQL; of the messages given, 50 each are in topics of other Bots. */
export function createChats(messages: number): Chats {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const store = openStore(folder, (text) => text)
  const { database } = store
  const busyBotId = createBot(store, 'Busy').id
  database.execute('CREATE TEMP TABLE pieces (id INTEGER PRIMARY KEY, text TEXT); CREATE TEMP TABLE others (id INTEGER PRIMARY KEY, bot TEXT)')
  database.transaction(() => {
    // Ids count from 0 to 19,999, the same range that the remainder in piece gives, so each lookup
    // finds a text.
    for (const [id, text] of sentences(pieces).entries()) database.run('INSERT INTO pieces VALUES (?, ?)', id, text)
    for (let number = 0; number < otherBots; number++) database.run('INSERT INTO others VALUES (?, ?)', number, createBot(store, `Bot ${number}`).id)
  })

  const addTopics = (owner: string, prefix: string, from: number, to: number): void =>
    void database.run(
      `INSERT INTO conversations (id, kind, bot_id, title, created_at, updated_at)
      SELECT ${id(prefix)}, 'dm', ${owner}, substr(${piece('number')}, 1, 20), at, at FROM (${numbers(`${time} AS at`, 86_400)})`,
      from,
      to,
    )
  // The first eight characters of the id are random, so ids don't follow the order of time. The
  // rest holds the number, which keeps them distinct within one call. Even numbers are the user's,
  // odd ones the assistant's.
  const addMessages = (prefix: string, topic: string, spacing: number, from: number, to: number): void =>
    void database.run(
      `INSERT INTO messages (id, conversation_id, role, content, status, created_at, updated_at)
      SELECT lower(hex(randomblob(4))) || substr(${id(prefix)}, 9), ${topic}, iif(number % 2, 'assistant', 'user'),
        ${piece('number')}, 'done', at, at
      FROM (${numbers(`${time} AS at`, spacing)})`,
      from,
      to,
    )

  addTopics(`'${busyBotId}'`, 'a', 0, topicsOfBusyBot)
  // It must equal what id('a') gives for number 0, the first topic made above.
  const longTopicId = '0000000a-0000-4000-8000-000000000000'
  addMessages('a', `'${longTopicId}'`, 70_000, 0, messagesOfLongTopic)
  loadInBulk(store, () => {
    // 100,000 messages make 2,000 topics, 50 for each of the 40 Bots; a million make 500 for each.
    addTopics(`(SELECT bot FROM others WHERE id = number % ${otherBots})`, 'b', 0, messages / messagesOfTopic)
    addMessages('b', topicOf, 140, 0, messages)
  })
  return {
    store,
    busyBotId,
    longTopicId,
    [Symbol.dispose]: () => {
      store.close()
      rmSync(folder, { recursive: true })
    },
  }
}

const id = (prefix: string, number = 'number'): string => `printf('0000000${prefix}-0000-4000-8000-%012x', ${number})`
/**
 * Whole-number division: messages 100 to 149 all fall into topic 2.
 */
const topicOf = id('b', `number / ${messagesOfTopic}`)
const time = "strftime('%Y-%m-%dT%H:%M:%fZ', 1600000000 + number * spacing, 'unixepoch')"
/** Steps of a large prime bring each piece once before any comes again. */
const piece = (number: string): string => `(SELECT text FROM pieces WHERE id = (${number}) * 7919 % ${pieces})`
/**
 * Counts from ?1 up to but not including ?2, so 0 and 5 give 0 to 4. The spacing, in seconds,
 * becomes a column because the time expression reads it by name.
 */
const numbers = (columns: string, spacing: number): string =>
  `WITH RECURSIVE numbers (number) AS (SELECT ?1 UNION ALL SELECT number + 1 FROM numbers WHERE number < ?2 - 1)
  SELECT number, ${columns} FROM (SELECT number, ${spacing} AS spacing FROM numbers)`

/** Adds rows without a journal, triggers and indexes; these are brought up to date afterwards for all rows at once. */
function loadInBulk({ database }: Store, load: () => void): void {
  // The statements have to be read before the drop, as they are the only means to make these parts
  // again. Indexes that SQLite makes for constraints have no SQL and cannot be dropped.
  const parts = database.all<{ type: string; name: string; sql: string }>(
    `SELECT type, name, sql FROM sqlite_schema
    WHERE type IN ('index', 'trigger') AND tbl_name IN ('messages', 'chat_search_documents') AND sql IS NOT NULL`,
  )
  // The journal mode cannot change inside a transaction, so this comes first. Without a journal
  // there is no rollback: if the load fails, the database is lost.
  database.execute(`PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; PRAGMA cache_size = -1000000;
    INSERT INTO chat_search_fts (chat_search_fts, rank) VALUES ('hashsize', 67108864)`)
  database.transaction(() => {
    for (const { type, name } of parts) database.execute(`DROP ${type} ${name}`)
    load()
    // With the triggers gone, the search tables are filled by hand. Scopes that begin with
    // 0000000a sort below the bound and are left out. The two added spaces let the last characters
    // of a body begin a trigram too, so a search for a short text by prefix also finds it at the
    // end.
    database.execute(`
      INSERT INTO chat_search_documents (id, message_id, scope, body, created_at)
        SELECT document_id, id, scope, content, created_at FROM chat_search_source WHERE scope >= '0000000b';
      INSERT INTO chat_search_fts (rowid, scope, body)
        SELECT id, scope, body || '  ' FROM chat_search_documents WHERE scope >= '0000000b' ORDER BY id`)
    for (const { sql } of parts) database.execute(sql)
    database.execute('UPDATE conversations SET last_message_at = (SELECT max(created_at) FROM messages WHERE conversation_id = conversations.id)')
  })
  // Runs after the commit, for the same reason that the settings above come before the
  // transaction.
  database.execute(`INSERT INTO chat_search_fts (chat_search_fts, rank) VALUES ('hashsize', 1048576);
    PRAGMA cache_size = -2000; PRAGMA synchronous = NORMAL; PRAGMA journal_mode = WAL`)
}

/** Texts in which few words are frequent and most are rare, half of them Chinese. The same at every run. */
function sentences(count: number): string[] {
  // The seed stays between 1 and 2,147,483,646, and its products are small enough to be exact in a
  // double, so random is above 0 and below 1.
  let seed = 1
  const random = (): number => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647
  // The cube favours the front of the list: 0.5 becomes 0.125, so half of all picks from 8,000
  // words fall among the first 1,000.
  const pick = <T>(values: readonly T[]): T | undefined => values[Math.floor(values.length * random() ** 3)]
  const list = <T>(length: number, make: (index: number) => T): T[] => Array.from({ length }, (_, index) => make(index))

  const syllables = 'the in er on an re he to nd at en or es st ti ar al te as is ed it ha ve me ou ing ng ri co de ro li ra io'.split(' ')
  const characters = list(3_000, (index) => String.fromCodePoint(0x4e00 + index))
  const english = list(8_000, (index) => list(index < 30 ? 1 : 2 + (index % 3), () => pick(syllables)).join(''))
  const chinese = list(8_000, (index) => list(index < 60 ? 1 : 2, () => pick(characters)).join(''))
  // Lengths run from 3 to 9 words. Index 0 gives three Chinese words, index 1 four English ones.
  return list(count, (index) => {
    const length = 3 + (index % 7)
    return index % 2 ? `${list(length, () => pick(english)).join(' ')}. ` : `${list(length, () => pick(chinese)).join('')}。`
  })
}
