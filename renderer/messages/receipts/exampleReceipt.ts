/*
 * Holds one complete receipt that the tests use as it is or spread and override. Its totals agree
 * with its items: 42 and 35 added lines make 77, and 7 and 3 files read make 10. Start and finish
 * lie 134 seconds apart.
 */
import type { RunReceipt } from '#contract/receipts/receipt.ts'

/**
 * Run, message, Bot and conversation share this id, so a test that must tell them apart has to
 * override it.
 */
const id = '00000000-0000-4000-8000-000000000001'
/**
 * One object serves four of the inputs, so changing it in place through one would change all four.
 */
const none = { total: 0, items: [], others: 0 }
/** Of a run that changed two files. */
export const exampleReceipt: RunReceipt = {
  version: 1, runId: id, messageId: id, botId: id, conversationId: id, groupId: null, source: 'chat', outcome: 'done', reasonCode: null,
  startedAt: '2026-03-04T08:00:00.000Z', finishedAt: '2026-03-04T08:02:14.000Z',
  inputs: { files: { total: 10, items: [{ key: '~/site/src', count: 7 }, { key: '~/site', count: 3 }], others: 0 }, web: none, searches: none, connectors: none, phone: none, messages: 0, browser: 0 },
  outputs: {
    files: [{ path: 'src/session.ts', kind: 'modify', added: 42, removed: 11 }, { path: 'test/session.test.ts', kind: 'add', added: 35, removed: 0 }],
    filesTotal: 2, added: 77, removed: 11, attachments: 0, images: 0,
  },
  approvals: { asked: 1, allowed: 0, denied: 1, unanswered: 0, automatic: 0 },
  actions: { commands: 3, failedCommands: 1, sentDrafts: 0, delegated: 0, blocked: 0 },
  cost: { shared: false, requests: 14, tokens: 182_400, costUsd: 0.3142, unknownCostRequests: 0, activeMs: 96_000, exhaustedReason: null },
  model: { provider: 'openai', id: 'gpt-5' }, childTasks: { total: 0, done: 0, failed: 0, running: 0 },
  evidence: { commands: 2, screenshots: 0, reviews: 0 }, unverified: { items: [], total: 0, failedCheck: null, openTodos: 0, todoTotal: 0 },
}
