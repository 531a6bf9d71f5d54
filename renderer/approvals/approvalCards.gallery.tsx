/*
 * Renders sample approval requests as exhibits, without a real backend behind them. One complete
 * request is overlaid with what differs in each sample, and the result goes to the card as its
 * prop. Anything read later comes over a pair of connected peers: the page end goes into the RPC
 * context, and handlers on the other end answer for a draft's status and content. They tell the
 * letter from the calendar event by the end of the approval's id, which comes from its place in
 * the table.
 */
import { useState } from 'react'

import type { Approval, ApprovalFact } from '#contract/approvals/approval.ts'
import type { DraftMetadata } from '#contract/drafts/draft.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { Exhibit, Exhibition } from '../gallery/Exhibit.tsx'
import { useWords } from '../gallery/useWords.ts'
import { ApprovalCard } from './ApprovalCard.tsx'

const id = '00000000-0000-4000-8000-000000000001'

/**
 * Without a risk the key is left out altogether: `warning('force_push', 'danger')` carries `risk:
 * 'danger'`, while `warning('outside_workplace_write')` has just kind and value.
 */
const warning = (value: string, risk?: 'danger'): ApprovalFact => ({ kind: 'warning', value, ...(risk && { risk }) })

/**
 * The event sample reuses this with two fields overridden. As the identity is the user, the target
 * can't be remembered; that takes a bot's identity.
 */
const draft: DraftMetadata = {
  identity: 'user', connectorName: 'Mail', target: 'lea@example.com', connectorId: id, tool: 'send_mail', revision: 1, catalogVersion: 1,
  contentDigest: 'a'.repeat(64), contentLength: 40, editable: true, canRememberTarget: false,
}

export function ApprovalCards() {
  const say = useWords()
  // Worked out once, in the initializer: 30 × 60,000 ms is half an hour after the first render. In
  // the body it would move on with each render, and the countdown would not run down.
  const [soon] = useState(() => new Date(Date.now() + 30 * 60_000).toISOString())
  // The pair is made once and kept. A new peer on each render would restart whatever depends on
  // it, such as the status reading in `useDraft`.
  const [peer] = useState(() => {
    const [page, brain] = connectedPeers(Methods, Events)
    brain.handle('drafts.status', async () => ({ status: 'pending' }))
    // The id ending in 16 belongs to the letter and gets plain text. Other ids get an event as
    // JSON, which the draft card has to parse, with the calendar's name and zone beside it.
    brain.handle('drafts.get', async ({ approvalId, conversationId }) => ({
      approvalId, botId: id, conversationId, draft, edited: false, status: 'pending', createdAt: soon, expiresAt: soon, resolvedAt: null,
      ...(approvalId.endsWith('16')
        ? { content: say('Lea 你好：\n\n周四的报告已经写好，附在后面。\n\n祝好\nAna', 'Dear Lea,\n\nThe report for Thursday is done. You find it attached.\n\nBest,\nAna') }
        : { content: JSON.stringify({ title: say('周会', 'Weekly meeting'), start: '2026-03-05T09:00:00+08:00', end: '2026-03-05T10:00:00+08:00' }), calendarName: say('工作', 'Work'), calendarTimeZone: 'Asia/Shanghai' }),
    }))
    return page
  })
  const base: Approval = {
    id, botId: id, runId: id, messageId: id, conversationId: id, toolCallId: 'call', category: 'run_command', risk: 'normal',
    title: say('运行命令', 'Run a command'), facts: [], canRemember: false, isolation: { available: true }, status: 'pending', remembered: false,
    expiresAt: soon, createdAt: '2026-03-04T08:00:00.000Z', resolvedAt: null,
    explanation: [
      { axis: 'level', code: 'permission_ask', effect: 'ask', level: 'ask', source: 'default' },
      { axis: 'boundary', code: 'sandboxed_command', effect: 'info' },
      { axis: 'intrinsic', code: 'confirmation_required', effect: 'ask' },
    ],
  }
  // The place in this table makes the id: `letter` is at index 6 and so ends in 16, which
  // `drafts.get` looks for. A sample put in before it would shift that ending, and the letter
  // would be answered with calendar JSON. `paused` expires at its creation time, so it has no time
  // left at all.
  const requests: Record<string, Partial<Approval>> = {
    command: {
      command: 'npm install --save-dev vitest playwright',
      facts: [{ kind: 'program', value: 'npm' }, { kind: 'cwd', value: '/home/ana/Projects/website' }, warning('command_install_confirmation')],
      canRemember: true, grantScope: { kind: 'programs', programs: ['npm'], root: '/home/ana/Projects/website' },
    },
    danger: {
      risk: 'danger',
      command: 'find . -name "*.ts" -not -path "./node_modules/*" -print0 | xargs -0 sed -i "s/oldName/newName/g" && git add --all && git commit --message "Rename everything" && git push --force-with-lease origin HEAD:refs/heads/a-very-long-branch-name-that-somebody-chose',
      facts: [
        { kind: 'program', value: 'find' }, { kind: 'program', value: 'sed' }, { kind: 'program', value: 'git' },
        { kind: 'cwd', value: '/home/ana/Documents/Clients/2026/Website relaunch/packages/frontend/applications/administration-dashboard' },
        { kind: 'write', value: '/home/ana/Documents/Notes/Untitled.md' }, warning('force_push', 'danger'), warning('outside_workplace_write'),
      ],
      canAddWritableFolder: true,
    },
    website: {
      category: 'web', title: say('访问网站', 'Visit a website'), url: 'https://documentation.example.org', domain: 'documentation.example.org',
      facts: [{ kind: 'network', value: 'documentation.example.org' }], canRemember: true, conversationWebDomain: 'documentation.example.org',
      grantScope: { kind: 'domain', domain: 'documentation.example.org' },
    },
    secret: {
      command: 'gh release create v2.1.0 --generate-notes', facts: [{ kind: 'program', value: 'gh' }, { kind: 'cwd', value: '/home/ana/site' }],
      secretUses: [{ name: 'GITHUB_TOKEN', revision: 1 }], canRememberSecrets: true,
    },
    connection: {
      category: 'connector', title: say('使用连接', 'Use a connection'), canRemember: true, grantScope: { kind: 'connector', connectorId: id },
      connectorCall: { bot: 'Rosa', name: 'Linear', tool: 'list_issues', label: { zh: '查看问题', en: 'List issues' } },
      connectorConsent: { connectorId: id, revision: 1, display: { name: { zh: 'Linear', en: 'Linear' }, tool: 'list_issues', description: say('查看团队的问题列表', 'Reads the issues of your team') } },
    },
    manager: {
      category: 'bot_management', title: say('新建 Bot“Mila”', 'Create the Bot “Mila”'), canRemember: true,
      facts: [{ kind: 'write', value: 'Mila', label: say('名字', 'Name') }, { kind: 'write', value: say('每天早上整理新闻。\n用简短的句子。', 'Sum up the news each morning.\nUse short sentences.'), label: say('任务', 'Instructions') }],
    },
    letter: { category: 'send_out', draft },
    event: { category: 'send_out', draft: { ...draft, operation: 'calendar_create', editable: false } },
    unisolated: { command: 'make', isolation: { available: false, reason: 'linux_bubblewrap_missing' }, facts: [{ kind: 'program', value: 'make' }] },
    paused: { command: 'npm test', facts: [{ kind: 'program', value: 'npm' }], canRemember: true, expiresAt: base.createdAt },
    allowed: { status: 'allowed', remembered: true },
    denied: { status: 'denied' },
  }
  // The id comes after both spreads so that it wins over the common one. The brackets make `10 +
  // index` a sum before it is joined to the string: index 0 ends in 10, index 11 in 21. Two digits
  // replace two, so the id keeps its length.
  return (
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <NavigationProvider>
        <Exhibition>
          {Object.entries(requests).map(([name, request], index) => (
            <Exhibit key={name} name={name}>
              <ApprovalCard approval={{ ...base, ...request, id: id.slice(0, -2) + (10 + index) }} refresh={async () => {}} />
            </Exhibit>
          ))}
        </Exhibition>
      </NavigationProvider>
    </RpcContext>
  )
}
