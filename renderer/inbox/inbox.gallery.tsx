import { useState } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'
import { Events } from '#contract/events.ts'
import { inboxCursor } from '#contract/inbox/cursor.ts'
import type { InboxItem } from '#contract/inbox/item.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { emptyWorkspace, WorkspaceContext } from '../base/workspace.ts'
import { ComposerDraftProvider } from '../common/ComposerDraftProvider.tsx'
import { connectedPeers } from '../common/testPeers.ts'
import { useWords } from '../gallery/useWords.ts'
import { Inbox } from './Inbox.tsx'

const id = '00000000-0000-4000-8000-000000000001'
const bot = {
  id, name: 'Rosa', isMain: true, category: 'chat', systemPrompt: '', avatarShape: 'cat', avatarColor: 'teal', avatarEyes: 'dot',
  modelProvider: null, modelId: null, thinkingLevel: 'off', createdAt: '2026-03-04T08:00:00.000Z', updatedAt: '2026-03-04T08:00:00.000Z',
} as const
const workspace = { ...emptyWorkspace, loading: false, bots: [bot] }
const source = { getSnapshot: () => workspace, subscribe: () => () => {}, refresh: async () => {}, more: async () => {} }

function InboxOf({ waiting }: { waiting: readonly InboxItem[] }) {
  const [peer] = useState(() => {
    const [page, brain] = connectedPeers(Methods, Events)
    const count = (kind: InboxItem['kind']): number => waiting.filter((item) => item.kind === kind).length
    brain.handle('inbox.counts', () => ({ approval: count('approval'), memory: 0, provider: 0, user_question: count('user_question') }))
    brain.handle('inbox.list', ({ kind }) => waiting.filter((item) => kind === undefined || item.kind === kind))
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
  const [now] = useState(Date.now)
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
  return (
    <InboxOf
      waiting={[
        { kind: 'approval', cursor: inboxCursor(at(0.2), 'approval', 'a'), origin, approval, conversationId: id, conversationKind: 'dm' },
        { kind: 'user_question', cursor: inboxCursor(at(80), 'user_question', 'b'), origin, message, pause },
      ]}
    />
  )
}
