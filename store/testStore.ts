/*
 * Builds what the store tests start from: a store in a temporary folder, and the Bots, groups,
 * runs and plain rows put into it. Bots and runs go through the store's own repositories, with
 * defaults that the caller's fields override, while a group and its members are written as SQL
 * rows. The helpers keep no state of their own, so two tests share nothing as long as each opens
 * its own store.
 */
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { Bot } from '#contract/bots/bot.ts'
import type { Run } from '#contract/runs/run.ts'

import type { NewBot } from './bots/botsRepo.ts'
import type { NewRun } from './runs/runsRepo.ts'
import { openStore, type Store, type Warn } from './store.ts'

/** A store in a folder of its own, both gone with the test. */
export function createTestStore(
  test: { onTestFinished: (finish: () => void) => void },
  { redact = (text: string): string => text, warn }: { redact?: (text: string) => string; warn?: Warn } = {},
): Store {
  const folder = mkdtempSync(join(tmpdir(), 'store-'))
  const store = openStore(folder, redact, warn)
  test.onTestFinished(() => {
    // Closed before the folder goes, since Windows refuses to delete a file that is still open.
    store.close()
    rmSync(folder, { recursive: true })
  })
  return store
}

export type Row = Record<string, string | number | null>

/** Adds a row to a table whose repository isn't what the test is about, and gives back its id. */
export function insertRow(store: Store, table: string, row: Row): string {
  // An `id` in `row` wins over the random one, because it is spread later. Keys must be SQL names
  // such as `created_at`; nothing here converts them.
  const full: Row = { id: randomUUID(), ...row }
  const columns = Object.keys(full)
  const marks = columns.map(() => '?').join(', ')
  // Names go into the statement as they stand and only values are bound: `{ id, kind }` becomes
  // `(id, kind) VALUES (?, ?)`.
  store.database.run(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${marks})`, ...Object.values(full))
  return String(full.id)
}

export function createBot(store: Store, name = 'Ann', fields: Partial<NewBot> = {}): Bot {
  return store.bots.create({
    name,
    avatarShape: 'blob',
    avatarColor: 'blue',
    avatarEyes: 'dots',
    modelProvider: null,
    modelId: null,
    thinkingLevel: 'low',
    systemPrompt: '',
    ...fields,
  })
}

/** A group of these Bots, coordinated by the first, with its main topic. */
export function createGroup(store: Store, members: readonly Bot[]): { groupId: string; topicId: string } {
  const at = new Date().toISOString()
  const groupId = insertRow(store, 'groups', { name: 'Team', coordinator_bot_id: members[0]?.id ?? '', created_at: at, updated_at: at })
  for (const [position, { id }] of members.entries()) {
    // The index is the position, so the coordinator, being the first member, has position 0.
    store.database.run('INSERT INTO group_members (group_id, bot_id, position, joined_at) VALUES (?, ?, ?, ?)', groupId, id, position, at)
  }
  // Made by the repository and not as a plain row, because that also records it as the group's
  // current topic.
  return { groupId, topicId: store.topics.createGroup(groupId).id }
}

/** A queued chat run. */
export function createRun(store: Store, fields: Pick<NewRun, 'botId' | 'conversationId'> & Partial<NewRun>): Run {
  return store.runs.create({
    id: randomUUID(),
    groupId: null,
    kind: 'chat',
    messageId: null,
    userMessageId: null,
    taskId: null,
    cycleId: null,
    automatic: false,
    parentRunId: null,
    afterRunId: null,
    ancestry: [],
    triggerKey: null,
    ...fields,
  })
}
