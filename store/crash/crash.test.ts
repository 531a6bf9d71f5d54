/*
 * Checks that the store survives the sudden death of a process that writes to it. Each round
 * starts the writer on a folder, kills it at a random moment, opens the same store and looks for
 * anything half written. The runs that the writer had printed as finished must then be there as
 * done. Several folders go through this side by side, and within one folder the rounds follow each
 * other, so that every writer after the first continues on what a kill left behind.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'

import { expect, test } from 'vitest'

import { sleep } from '#platform/base/wait.ts'

import { openStore, type Store } from '../store.ts'

/** VESKBOT_TEST_KILLS=1000 asks for more, by hand. */
const kills = Number(process.env.VESKBOT_TEST_KILLS ?? 24)
/**
 * The kills are shared out among these: 24 make 6 rounds in each folder. A number that 4 doesn't
 * divide is rounded up, so 10 give 3 rounds each, 12 in all.
 */
const databases = 4
const longestLifeMs = 200

/**
 * `id` is put into the SQL as an expression, such as the column `runs.id`, which ties the subquery
 * to the outer row; it is not a quoted value.
 */
const hasEvent = (id: string, kind: string): string => `EXISTS (SELECT 1 FROM run_events WHERE run_id = ${id} AND kind = '${kind}')`

/** Each finds what is there only in part; all must find nothing. */
const halves = {
  'broken references': 'PRAGMA foreign_key_check',
  'runs that their events tell otherwise': `SELECT id FROM runs WHERE NOT ${hasEvent('runs.id', 'run.created')}
    OR (started_at IS NOT NULL) <> ${hasEvent('runs.id', 'run.started')}
    OR (finished_at IS NOT NULL) <> ${hasEvent('runs.id', 'run.finished')}
    OR sealed <> ${hasEvent('runs.id', 'run.sealed')}`,
  'messages without their place in search': `SELECT id FROM messages
    WHERE NOT EXISTS (SELECT 1 FROM chat_search_documents WHERE message_id = messages.id)`,
  'replies whose end was not recorded': `SELECT id FROM messages
    WHERE run_id IS NOT NULL AND status <> 'streaming' AND NOT ${hasEvent('messages.run_id', 'message.finalized')}`,
  'tool calls that their events tell otherwise': `SELECT tool_calls.id FROM tool_calls JOIN messages ON messages.id = message_id
    WHERE NOT ${hasEvent('messages.run_id', 'tool.called')} OR (tool_calls.status <> 'running') <> ${hasEvent('messages.run_id', 'tool.result')}`,
  'drafts that their events tell otherwise': `SELECT approval_id FROM send_drafts JOIN approvals ON approvals.id = approval_id
    WHERE NOT ${hasEvent('approvals.run_id', 'draft.created')} OR dispatch_started <> ${hasEvent('approvals.run_id', 'draft.dispatch_started')}
      OR (send_drafts.status <> 'pending') <> ${hasEvent('approvals.run_id', 'draft.status')}`,
  'topics with a wrong newest message': `SELECT id FROM conversations
    WHERE last_message_at IS NOT (SELECT max(created_at) FROM messages WHERE conversation_id = conversations.id)`,
  'texts missing in the index': `SELECT document.id FROM chat_search_documents AS document JOIN messages ON messages.id = message_id
    WHERE NOT EXISTS (SELECT 1 FROM chat_search_rebuild)
      AND NOT EXISTS (SELECT 1 FROM import_jobs WHERE id = import_id AND cleanup_phase IS NOT NULL)
      AND (body <> '') <> EXISTS (SELECT 1 FROM chat_search_fts_docsize WHERE id = document.id)`,
}

/** Lets a process write for a random time, kills it, and gives the runs that it had reported as finished. */
async function writeAndKill(folder: string): Promise<string[]> {
  const writer = spawn(process.execPath, [join(import.meta.dirname, 'writer.ts'), folder], { stdio: ['ignore', 'pipe', 'inherit'] })
  // Listened for from the start, so that an end before the first line is not missed.
  const closed = once(writer, 'close')
  const lines = createInterface(writer.stdout)
  const finished: string[] = []
  lines.on('line', (line) => finished.push(line))
  // The random time counts from the first finished run, so starting up doesn't use it up. If the
  // writer ends by itself before that, `closed` wins and the test doesn't hang.
  await Promise.race([once(lines, 'line'), closed])
  await sleep(Math.random() * longestLifeMs)
  writer.kill('SIGKILL')
  // An exit code instead of the signal means that the writer failed on its own, which must not
  // pass for a kill.
  expect(await closed).toEqual([null, 'SIGKILL'])
  return finished
}

function checkWhole({ database, runs }: Store, finished: readonly string[]): void {
  expect(database.all('PRAGMA integrity_check')).toEqual([{ integrity_check: 'ok' }])
  for (const [name, sql] of Object.entries(halves)) expect(database.all(sql), name).toEqual([])
  const found = finished.map((id) => runs.get(id)?.status)
  // A run that is missing gives undefined and so fails here too, not just one with another status.
  expect(found, 'runs reported as finished').toEqual(finished.map(() => 'done'))
}

// Grows with the number of kills: 24 allow 300,000 ms.
test(`whatever is written is whole or absent after ${kills} kills`, { timeout: 60_000 + kills * 10_000 }, async () => {
  await Promise.all(
    Array.from({ length: databases }, async () => {
      const folder = mkdtempSync(join(tmpdir(), 'crash-'))
      try {
        for (let kill = 0; kill < kills / databases; kill++) {
          const finished = await writeAndKill(folder)
          const store = openStore(folder, (text) => text)
          try {
            checkWhole(store, finished)
          } finally {
            // Closed before the next round starts a new writer on the same folder.
            store.close()
          }
        }
      } finally {
        rmSync(folder, { recursive: true })
      }
    }),
  )
})
