/*
 * Shows the whole inbox with made-up items: empty, with an approval and a question, with one item
 * each of nine kinds, and with five hundred approvals. Each exported component builds its items
 * and passes them to `InboxOf`, which plays the brain on the far end of linked peers and answers
 * the calls for counts and lists from that array. The items have to be given newest first, since
 * paging follows the array as it stands and the list compares cursors by that order.
 */
import { useState } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'
import { Events } from '#contract/events.ts'
import { inboxCursor, type InboxKind } from '#contract/inbox/cursor.ts'
import type { InboxCounts, InboxItem } from '#contract/inbox/item.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { emptyWorkspace, WorkspaceContext } from '../base/workspace.ts'
import { ComposerDraftProvider } from '../common/ComposerDraftProvider.tsx'
import { connectedPeers } from '../common/testPeers.ts'
import { useWords } from '../gallery/useWords.ts'
import { Inbox } from './Inbox.tsx'

/**
 * One id serves as bot, run, message and conversation alike, so the items point to the only bot of
 * the workspace.
 */
const id = '00000000-0000-4000-8000-000000000001'
const bot = {
  id, name: 'Rosa', isMain: true, category: 'chat', systemPrompt: '', avatarShape: 'cat', avatarColor: 'teal', avatarEyes: 'dot',
  modelProvider: null, modelId: null, thinkingLevel: 'off', createdAt: '2026-03-04T08:00:00.000Z', updatedAt: '2026-03-04T08:00:00.000Z',
} as const
const workspace = { ...emptyWorkspace, loading: false, bots: [bot] }
/**
 * The snapshot is one constant object and `subscribe` never calls back, so the workspace stays the
 * same throughout.
 */
const source = { getSnapshot: () => workspace, subscribe: () => () => {}, refresh: async () => {}, more: async () => {} }

function InboxOf({ waiting }: { waiting: readonly InboxItem[] }) {
  // The handlers are set up in the initial state and close over the `waiting` of that first
  // render. Another array passed later to the same mounted component would not be served.
  const [peer] = useState(() => {
    const [page, brain] = connectedPeers(Methods, Events)
    // Three kinds start at 0, the others join with their first item: one approval and one question
    // give approval 1, memory 0, provider 0 and user_question 1.
    const counts: InboxCounts = { approval: 0, memory: 0, provider: 0 }
    for (const { kind } of waiting) counts[kind] = (counts[kind] ?? 0) + 1
    brain.handle('inbox.counts', () => counts)
    brain.handle('inbox.list', ({ kind, before, limit = 50 }) => {
      // Without `before` no cursor matches, and -1 + 1 starts at the top. A cursor found at index
      // 49 starts at 50, just past the item itself.
      const from = waiting.findIndex(({ cursor }) => cursor === before) + 1
      // The cut at `before` comes ahead of the filter, so the cursor may belong to an item of
      // another kind. A filtered inbox needs this, as it asks for each of its kinds after the same
      // last item. `limit` counts what is left after filtering.
      return waiting.slice(from).filter((item) => kind === undefined || item.kind === kind).slice(0, limit)
    })
    return page
  })
  return (
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <WorkspaceContext value={source}>
        <NavigationProvider>
          <ComposerDraftProvider><Inbox /></ComposerDraftProvider>
        </NavigationProvider>
      </WorkspaceContext>
    </RpcContext>
  )
}

export const EmptyInbox = () => <InboxOf waiting={[]} />

export function FullInbox() {
  const say = useWords()
  // `Date.now` is passed and not called: React calls it for the initial state, and the times below
  // stay the same when the component renders again.
  const [now] = useState(Date.now)
  // Hours back from `now`; a negative number lies ahead, so at(-0.5) lets the approval expire in
  // half an hour.
  const at = (hours: number): string => new Date(now - hours * 3_600_000).toISOString()
  const origin = {
    botId: id, botName: 'Rosa', groupId: null, groupName: null, conversationId: id, conversationKind: 'dm', messageId: id,
    conversationTitle: say('春季网站改版，以及随后要做的所有检查', 'The website’s spring update, and all the checks that follow it'),
  } as const
  const approval: Approval = {
    id, botId: id, runId: id, messageId: id, conversationId: id, toolCallId: 'call', category: 'run_command', risk: 'normal', title: 'Run a command',
    command: 'npm install --save-dev vitest', facts: [{ kind: 'program', value: 'npm' }, { kind: 'cwd', value: '/home/ana/Projects/website' }],
    canRemember: true, isolation: { available: true }, status: 'pending', remembered: false, expiresAt: at(-0.5), createdAt: at(0), resolvedAt: null,
  }
  // `recommendedId` has to be the id of one of the options. There is no `answer` in it, which is
  // what would mark the question as settled.
  const pause = {
    reason: 'needs_user' as const, summary: '',
    question: {
      prompt: say('新首页用哪种颜色？', 'Which colour should the new start page have?'), recommendedId: 'blue',
      options: [
        { id: 'blue', label: say('蓝色', 'Blue'), description: say('和现在的标志一致。', 'As the logo has it now.') },
        { id: 'green', label: say('绿色', 'Green'), description: say('更适合春天，但所有图片都要换。', 'Fits spring better, but all pictures have to change.') },
      ],
    },
  }
  const message = {
    id, conversationId: id, role: 'assistant' as const, content: '', status: 'done' as const, runId: id, errorCode: null, usage: null,
    createdAt: at(80), updatedAt: at(80),
  }
  // The cursors are 12 minutes and 80 hours old, which puts the approval first.
  return (
    <InboxOf
      waiting={[
        { kind: 'approval', cursor: inboxCursor(at(0.2), 'approval', 'a'), origin, approval, conversationId: id, conversationKind: 'dm' },
        { kind: 'user_question', cursor: inboxCursor(at(80), 'user_question', 'b'), origin, message, pause },
      ]}
    />
  )
}

/** One of each kind that comes from no conversation or from the computer itself. */
export function InboxKinds() {
  const say = useWords()
  const [now] = useState(Date.now)
  const at = (hours: number): string => new Date(now - hours * 3_600_000).toISOString()
  // Spread first into several records below, which then add or replace fields of their own.
  const own = { id, botId: id, createdAt: at(1) }
  // The times of a run that was neither queued nor started.
  const nobody = { queuedAt: null, queueExpiresAt: null, startedAt: null, finishedAt: null, activeSince: null, waitingSince: null, waitExpiresAt: null }
  // The type parameter keeps `kind` a literal; as a plain InboxKind it would not tell TypeScript
  // which member of the InboxItem union the object is. The key in the cursor can be the same `id`
  // for all, since kind and time keep the cursors apart.
  const since = <Kind extends InboxKind>(kind: Kind, hours: number) => ({ kind, cursor: inboxCursor(at(hours), kind, id) })
  // The hours rise from 1 to 9 down the array, which keeps it newest first. A new entry has to fit
  // into that order.
  const items: InboxItem[] = [
    { ...since('personal_todo', 1), todo: { id, title: say('给牙医打电话', 'Call the dentist'), dueAt: '2026-03-04', status: 'open', sticker: 'phone', color: 'sky', sourceBotId: null, sourceConversationId: null, createdAt: at(1), updatedAt: at(1) } },
    { ...since('memory', 2), conversationId: null, conversationKind: null, proposal: { ...own, text: say('喜欢早上开会。', 'Prefers meetings in the morning.'), category: 'about_you', messageId: null, action: 'add', memoryId: null, resolvedMemoryId: null, status: 'pending' } },
    { ...since('connector_auth', 3), connectorId: id, name: 'Calendar', reason: null },
    { ...since('provider', 4), providerId: 'example', state: 'reauthRequired' },
    {
      ...since('computer_handoff', 5), conversationKind: 'dm', conversationTitle: null,
      notice: { ...own, kind: 'computer_handoff', conversationId: id, runId: id, tool: 'click', app: { id: 'notes', name: 'Notes' }, code: 'needs_foreground', message: 'window_covered', platform: 'linux', status: 'pending', expiresAt: at(-1) },
    },
    { ...since('background_task', 6), health: { task: 'memory_extraction', subject: '', reasonCode: 'no_model', streak: 4, firstFailedAt: at(9), lastFailedAt: at(1) } },
    {
      ...since('routine_missed', 7),
      run: { ...own, ...nobody, routineId: id, triggerId: null, reason: 'cron', scheduledFor: at(2), maxDurationMin: 30, status: 'missed', runId: null, conversationId: null, triggerMessageId: null, errorCode: null, summary: null, allowedOps: [], activeMs: 0, waitingMs: 0 },
    },
    { ...since('routines_paused_away', 8), count: 3, at: at(1) },
    {
      ...since('routine_proposal', 9), conversationId: null,
      proposal: {
        ...own, messageId: null, status: 'open', resolvedRoutineId: null, dedupeKey: 'a', resolvedAt: null,
        payload: { draft: { name: say('晨报', 'Morning report'), instructions: say('每天早上总结新邮件。', 'Sum up new mail every morning.') }, missingFields: [], blockedPreauth: [] },
      },
    },
  ]
  return <InboxOf waiting={items} />
}

/** More than anybody answers in a day. */
export function InboxOfHundreds() {
  const [now] = useState(Date.now)
  // At 50 items a page this makes ten pages, enough to try loading more again and again.
  const waiting = Array.from({ length: 500 }, (_, index): InboxItem => {
    // One minute apart, so the last one, index 499, lies 8 hours and 19 minutes back.
    const createdAt = new Date(now - index * 60_000).toISOString()
    // The index, padded to twelve digits, fills the last group of the UUID: 42 ends in
    // 000000000042. Each approval needs an id of its own, because events find an approval by its
    // id.
    const own = `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`
    return {
      kind: 'approval', cursor: inboxCursor(createdAt, 'approval', own), conversationId: id, conversationKind: 'dm',
      approval: {
        id: own, botId: id, runId: id, messageId: id, conversationId: id, toolCallId: 'call', category: 'run_command', risk: 'normal', title: 'Run a command',
        command: `npm test -- ${index}`, facts: [{ kind: 'program', value: 'npm' }], canRemember: true, isolation: { available: true }, status: 'pending',
        remembered: false, expiresAt: new Date(now + 3_600_000).toISOString(), createdAt, resolvedAt: null,
      },
    }
  })
  return <InboxOf waiting={waiting} />
}
