/*
 * Renders the activity log with sample entries and with none, without a real brain. One end of a
 * connected pair of peers goes to the page through the contexts, and the other end answers the
 * calls for entries, counts and Bots from fixed data.
 */
import { useState } from 'react'

import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { emptyWorkspace, WorkspaceContext } from '../base/workspace.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { AuditLog } from './AuditLog.tsx'

const id = '00000000-0000-4000-8000-000000000001'
const bot = {
  id, name: 'Rosa', isMain: true, category: 'chat', systemPrompt: '', avatarShape: 'cat', avatarColor: 'teal', avatarEyes: 'dot',
  modelProvider: null, modelId: null, thinkingLevel: 'off', createdAt: '2026-03-04T08:00:00.000Z', updatedAt: '2026-03-04T08:00:00.000Z',
} as const
const workspace = { ...emptyWorkspace, loading: false, bots: [bot] }
/**
 * The snapshot is the same object at each call, and subscribing does nothing, so the workspace
 * never appears to change.
 */
const source = { getSnapshot: () => workspace, subscribe: () => () => {}, refresh: async () => {}, more: async () => {} }

/**
 * Newest first, in hours before now. The three equal 'file.read' rows stand side by side to give
 * the log repeats to fold. Which day the rows around 30 hours fall on depends on the clock: at
 * 10:00 all three belong to yesterday, at 05:00 to the day before it.
 */
const happened: readonly (readonly [hoursAgo: number, kind: AuditKind, detail: AuditDetail])[] = [
  [0.1, 'exec.finished', { toolName: 'run_command', toolCallId: 'a', programs: ['npm', 'node'], exitCode: 1, durationMs: 8_200 }],
  [0.2, 'approval.resolved', { category: 'run_command', programs: ['npm'], status: 'allowed', actor: 'user', risk: 'normal' }],
  [0.3, 'file.written', { toolName: 'edit_file', path: '/home/ana/Projects/website/src/pages/start.tsx' }],
  [0.4, 'file.read', { path: '/home/ana/Projects/website/package.json' }],
  [0.5, 'file.read', { path: '/home/ana/Projects/website/package.json' }],
  [0.6, 'file.read', { path: '/home/ana/Projects/website/package.json' }],
  [30, 'policy.denied', { toolName: 'web_fetch', category: 'web', domain: 'example.com', reasonCode: 'domain_not_allowed' }],
  [31, 'search.sent', { providerName: 'SearXNG' }],
  [32, 'permissions.changed', { actor: 'user' }],
  [80, 'tool.journal.unknown', { reasonCode: 'journal_recovered', entryCount: 2, actor: 'system' }],
]

function LogOf({ isEmpty = false }: { isEmpty?: boolean }) {
  // The initializer runs once for each mount, so a new render keeps the same peer and its
  // handlers.
  const [peer] = useState(() => {
    const [page, brain] = connectedPeers(Methods, Events)
    // The ids start at 10, which keeps them apart from the Bot's id that ends in 1. An offset of
    // 0.1 hours is 360,000 ms, or six minutes ago.
    const entries = happened.map(([hours, kind, detail], index) => ({
      id: `00000000-0000-4000-8000-${String(index + 10).padStart(12, '0')}`, at: new Date(Date.now() - hours * 3_600_000).toISOString(), botId: id, kind, detail, summary: '', runId: id,
    }))
    // Ten entries are fewer than the pager's page of 200, so it takes its stream as finished after
    // one read.
    brain.handle('audit.list', () => (isEmpty ? [] : entries))
    // A bucket of one for each entry is enough, since countTypes adds them up: 'all' comes to 10
    // and 'file' to 4.
    brain.handle('audit.counts', () => (isEmpty ? [] : entries.map(({ kind }) => ({ source: 'audit' as const, kind, category: null, internal: false, count: 1 }))))
    brain.handle('bots.list', () => [bot])
    return page
  })
  return (
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <WorkspaceContext value={source}>
        <NavigationProvider><AuditLog /></NavigationProvider>
      </WorkspaceContext>
    </RpcContext>
  )
}

export const ActivityLog = () => <LogOf />
export const EmptyActivityLog = () => <LogOf isEmpty />
