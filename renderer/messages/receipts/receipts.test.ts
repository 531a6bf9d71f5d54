/*
 * Tests the summary chips, the detail sections and the store that reads receipts. The first two
 * work on the example receipt with some facts overridden; the last runs over a pair of connected
 * peers, with a handler that first answers and then throws.
 */
import { expect, test, vi } from 'vitest'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { RunReceipt } from '#contract/receipts/receipt.ts'
import { createTranslator } from '#contract/text/translator.ts'

import { connectedPeers } from '../../common/testPeers.ts'
import { receiptSummaryChips } from './chips.ts'
import { exampleReceipt } from './exampleReceipt.ts'
import { Receipts } from './receipts.ts'
import { receiptSections } from './sections.ts'

const t = createTranslator('en')
/**
 * Sets the activity counts to zero but keeps the times and the cost, so that duration and cost are
 * the only chips left unless a row adds a fact.
 */
const quiet: RunReceipt = {
  ...exampleReceipt,
  inputs: { ...exampleReceipt.inputs, files: { total: 0, items: [], others: 0 } },
  outputs: { files: [], filesTotal: 0, added: 0, removed: 0, attachments: 0, images: 0 },
  approvals: { asked: 0, allowed: 0, denied: 0, unanswered: 0, automatic: 0 },
  actions: { commands: 0, failedCommands: 0, sentDrafts: 0, delegated: 0, blocked: 0 },
  evidence: { commands: 0, screenshots: 0, reviews: 0 },
}

test.each<[string, Partial<RunReceipt>, string[]]>([
  ['an ordinary answer', {}, ['2 min 14 s', '$0.31']],
  ['a stopped run', { outcome: 'stopped', finishedAt: null }, ['Stopped', 'At least $0.31']],
  ['a failed run without a budget', { outcome: 'failed', cost: null }, ['Not finished', '2 min 14 s']],
  ['many changes', { outputs: { ...quiet.outputs, filesTotal: 1000 } }, ['1,000 files changed', '2 min 14 s', '$0.31']],
  ['open ends', { unverified: { ...quiet.unverified, openTodos: 2, todoTotal: 3 } }, ['1 thing to look at', '2 min 14 s', '$0.31']],
])('the line of %s', (_, facts, texts) => {
  expect(receiptSummaryChips({ ...quiet, ...facts }, t).map(({ text }) => text)).toEqual(texts)
})

test('only what happened is listed, and that nothing did is said', () => {
  expect(receiptSections(exampleReceipt, t).map(({ id }) => id)).toEqual(['outcome', 'unverified', 'inputs', 'outputs', 'approvals', 'actions', 'cost'])
  // With nothing read, changed or sent, the sections between are left out, so the cost comes
  // second.
  const [outcome, cost] = receiptSections({ ...quiet, outcome: 'failed', reasonCode: 'billing' }, t)
  expect(outcome?.rows.map(({ value }) => value)).toEqual(['took 2 min 14 s', 'The account has no credit left.', 'Nothing was read, changed or sent.'])
  expect(cost?.id).toBe('cost')
})

test('a receipt is read once for all that show it, again when its run ends, and kept when that fails', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  const runId = crypto.randomUUID()
  const read = vi.fn((): RunReceipt => ({ ...exampleReceipt, runId }))
  brain.handle('runs.receipt', read)
  const receipts = new Receipts(peer)
  // Two calls stand for two places that show the same run, and the handler may still be called
  // only once.
  receipts.show(runId)
  receipts.show(runId)
  await vi.waitFor(() => expect(receipts.peek(runId)?.data?.outcome).toBe('done'))
  expect(read).toHaveBeenCalledOnce()
  // From here on each reading fails, so the event below has to leave the error beside the earlier
  // data, not in its place.
  read.mockImplementation(() => {
    throw new Error('Busy')
  })
  brain.emit('chat.done', { runId, messageId: runId, stopReason: 'stop' })
  await vi.waitFor(() => expect(receipts.peek(runId)).toMatchObject({ error: true, data: { outcome: 'done' } }))
})
