/*
 * Condenses the audit rows, tool calls and approvals of one run into the counts that its receipt
 * shows. The rows are read once and then picked by kind, while tools and approvals arrive already
 * grouped with a count, which is why those are summed and not merely counted. Named things such as
 * folders, domains and connectors go through `tally`, which keeps the biggest groups and adds up
 * the rest.
 */
import { dirname } from 'node:path'

import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import type { ReceiptBuckets, RunReceipt } from '#contract/receipts/receipt.ts'
import type { Store } from '#store/store.ts'

const MAX_KEYS = 8
/**
 * Longer keys are cut to this many characters, so two that end alike share one bucket.
 */
const MAX_KEY = 300

/**
 * The caller spreads these over the receipt: attachments and images go under its outputs,
 * `failedCheck` under what is unverified.
 */
interface RunActivity extends Pick<RunReceipt, 'inputs' | 'approvals' | 'actions' | 'codeAnalysis'>, Pick<RunReceipt['outputs'], 'attachments' | 'images'> {
  readonly failedCheck: RunReceipt['unverified']['failedCheck']
}

/** What the activity log, the tool calls and the approvals of a run tell. */
export function activityOf({ runReceipts }: Store, runId: string): RunActivity {
  const { rows } = runReceipts.audit(runId)
  const detailsOf = (...kinds: AuditKind[]): AuditDetail[] => rows.filter(({ kind }) => kinds.includes(kind)).map(({ detail }) => detail)
  const calls = detailsOf('connector.called')
  // Calls without a connector id are left out of the lookup, but `tally` still counts them, under
  // '?'.
  const names = runReceipts.connectorNames(calls.flatMap(({ connectorId }) => connectorId ?? []))
  const tools = runReceipts.tools(runId)
  const countTools = (isWanted: (tool: (typeof tools)[number]) => boolean): number => tools.filter(isWanted).reduce((sum, { count }) => sum + count, 0)
  const asked = runReceipts.approvals(runId)
  const countAsked = (...statuses: string[]): number => asked.filter(({ status }) => statuses.includes(status)).reduce((sum, { count }) => sum + count, 0)
  const commands = detailsOf('exec.finished')
  // Only the last check in the order of the rows matters: a failed one followed by one with
  // another reason gives null below.
  const lastCheck = detailsOf('autocheck.finished').at(-1)?.reasonCode
  // Files are grouped by folder, not by name. The two phone lists come from the same rows in the
  // same order, as `tally` pairs them by index. A command fails if it timed out or gave a nonzero
  // exit code, except where that only meant no matches; a missing exit code is no failure.
  return {
    inputs: {
      files: tally(detailsOf('file.read').map(({ path }) => path && dirname(path))),
      web: tally(detailsOf('web.fetched').map(({ domain }) => domain)),
      searches: tally(detailsOf('search.sent').map(({ providerName }) => providerName)),
      connectors: tally(calls.map(({ connectorId }) => connectorId && (names.get(connectorId) ?? connectorId))),
      phone: tally(detailsOf('phone.data_read').map(({ phoneData }) => phoneData), detailsOf('phone.data_read').map(({ itemCount = 1 }) => itemCount)),
      messages: detailsOf('messages.read').reduce((sum, { messageCount = 1 }) => sum + messageCount, 0),
      browser: countTools(({ tool, status }) => tool.startsWith('browser_') && status === 'done'),
    },
    attachments: detailsOf('file.sent').length,
    images: detailsOf('image.finished').reduce((sum, { imageCount = 1 }) => sum + imageCount, 0),
    approvals: {
      asked: asked.reduce((sum, { count }) => sum + count, 0),
      allowed: countAsked('allowed'),
      denied: countAsked('denied'),
      unanswered: countAsked('expired', 'cancelled', 'auto_denied'),
      automatic: tools.reduce((sum, { yolo }) => sum + yolo, 0),
    },
    actions: {
      commands: commands.length + detailsOf('exec.background.started').length,
      failedCommands: commands.filter(({ exitCode, noMatches, timedOut }) => timedOut || (exitCode !== 0 && exitCode !== undefined && !noMatches)).length,
      sentDrafts: runReceipts.sentDrafts(runId),
      delegated: detailsOf('collaboration.queued').length,
      blocked: countTools(({ status }) => status === 'blocked'),
    },
    codeAnalysis: tools.find(({ codeAnalysis }) => codeAnalysis)?.codeAnalysis,
    failedCheck: lastCheck === 'failed' || lastCheck === 'blocked' ? lastCheck : null,
  }
}

/** Counts by key, each time by one unless told otherwise. */
export function tally(keys: readonly (string | undefined)[], counts: readonly number[] = []): ReceiptBuckets {
  const sums = new Map<string, number>()
  // The default catches a missing key; the fallback below catches an empty one, so both end up
  // under '?'.
  for (const [index, key = '?'] of keys.entries()) {
    // Of a long path the end tells more.
    const short = key.slice(-MAX_KEY) || '?'
    sums.set(short, (sums.get(short) ?? 0) + (counts[index] ?? 1))
  }
  const total = [...sums.values()].reduce((sum, count) => sum + count, 0)
  // Sorting is stable, so keys with equal counts stay in the order they were first seen.
  const items = [...sums].sort(([, a], [, b]) => b - a).slice(0, MAX_KEYS).map(([key, count]) => ({ key, count }))
  // The total covers all keys, also those cut off: 12 in total with 10 in the items leaves 2 for
  // the others.
  return { total, items, others: total - items.reduce((sum, { count }) => sum + count, 0) }
}
