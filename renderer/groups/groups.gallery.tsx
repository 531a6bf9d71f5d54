/*
 * Draws whole group conversations for the gallery, without a real brain behind them. Each example
 * builds a group, its members and messages, and gives them to `Example`, which connects two peers,
 * lets `playGroup` answer on one side and puts `GroupScreen` on the other. What an example needs
 * beyond that, such as approvals, runs or tasks, it adds through `prepare`. Message, run and
 * approval ids all come from `messageId`, so records refer to each other by using the same number.
 */
import { useState } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'
import type { Message } from '#contract/chat/message.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { type BrainPeer, RpcContext } from '../base/rpc.ts'
import { WorkspaceProvider } from '../base/WorkspaceProvider.tsx'
import { ComposerDraftProvider } from '../common/ComposerDraftProvider.tsx'
import { connectedPeers } from '../common/testPeers.ts'
import { useWords } from '../gallery/useWords.ts'
import { exampleGroup, exampleMembers } from './exampleGroup.ts'
import { GroupScreen } from './GroupScreen.tsx'
import { type PlayedGroup, playGroup } from './playGroup.ts'

/** Several members at work, one of whom waits for the person. */
export function Group() {
  const say = useWords()
  const members = exampleMembers(say('小红', 'Rosa'), say('阿宁', 'Anna'), say('老周', 'Ben'))
  const group = exampleGroup(members, { name: say('新网站', 'New website'), topicTitle: say('首页改版', 'A new home page') })
  // Taken by position, so the order has to be that of the names above.
  const [rosa, anna, ben] = members.map(({ id }) => id)
  const said = (index: number, content: string, changes: Partial<Message> = {}): Message => messageOf(group.conversationId, index, content, changes)
  const messages = [
    said(1, say('首页太慢了。找出原因，修好它，再写一段更新说明。', 'The home page is slow. Find out why, fix it, and write a note about the change.'), { role: 'user', botId: null, runId: null }),
    said(2, say('我来分工：\n\n- **阿宁**查加载时间\n- **老周**写说明\n\n结果出来后我再汇总。', 'Here is how we do it:\n\n- **Anna** measures what loads slowly\n- **Ben** writes the note\n\nI put it together in the end.'), { botId: rosa }),
    said(3, say('三张图片加起来有 14 MB，其余都很快。我先把它们', 'Three pictures weigh 14 MB together; everything else is fast. I am making them'), { botId: anna, status: 'streaming' }),
    said(4, say('草稿：首页现在打开得更快', 'Draft: The home page now opens'), { botId: ben, status: 'streaming' }),
  ]
  // Hangs on Anna's message: number 3 is the id of both that message and its run, as `messageOf`
  // makes them. The late expiry keeps the request open whenever the gallery is looked at.
  const asked: Approval = {
    id: messageId(90), botId: anna ?? '', runId: messageId(3), messageId: messageId(3), conversationId: group.conversationId, toolCallId: 'call', category: 'run_command',
    risk: 'normal', title: say('运行命令', 'Run a command'), command: 'npx sharp-cli resize 1600 --input img/*.jpg', facts: [], canRemember: true, isolation: { available: true },
    status: 'pending', remembered: false, expiresAt: '2036-03-04T08:00:00.000Z', createdAt: at(5), resolvedAt: null,
  }
  return <Example group={group} members={members} messages={messages} prepare={(brain) => {
    // The timeline holds two requests: one allowed at minute 2.5, between the second and third
    // message, and the one still waiting.
    brain.handle('approvals.groupTimeline', () => [{ ...asked, id: messageId(91), status: 'allowed', createdAt: at(2.5) }, asked])
    // Asked without a Bot, or for Anna, it gives the open request; for the others there is none.
    brain.handle('approvals.pending', ({ botId }) => (!botId || botId === anna ? [asked] : []))
    // Index 0 is Anna with run 3 and index 1 is Ben with run 4, the numbers of their streaming
    // messages.
    brain.handle('chat.runs', () => [anna, ben].map((botId, index) => (
      { id: messageId(3 + index), botId: botId ?? '', conversationId: group.conversationId, groupId: group.id, messageId: messageId(3 + index), status: 'running' })))
  }} />
}

const long = 'Researcher for everything that has to do with international shipping, customs and insurance'
/**
 * Short names stand between long ones, and one is a single long word without a space to break at.
 */
const crowd = exampleMembers(long, 'Ann', `Second ${long}`, 'Bo', '小明', 'Donaudampfschifffahrtskapitän')

/** As many members as there can be, all at work, with names that are far too long. */
export function GroupCrowd() {
  const group = exampleGroup(crowd, { name: long, topicTitle: long })
  // Members at even positions say the long text three times and the others one short sentence, so
  // tall and small messages alternate.
  const messages = crowd.map(({ id }, index) => messageOf(group.conversationId, index, index % 2 ? 'I look at it.' : `${long}. `.repeat(3), { botId: id, status: 'streaming' }))
  return <Example group={group} members={crowd} messages={messages} prepare={(brain) => {
    brain.handle('groups.state', () => ({ rounds: 7, limited: false, handoffs: 3 }))
    // One batch with one of three tasks done, and the third and fourth member (`slice(2, 4)`)
    // working in collaborations.
    brain.handle('groups.tasks.summary', () => ({
      openCount: 2, closedCount: 1, batches: [{ messageId: messageId(0), count: 3, done: 1 }],
      collaborations: crowd.slice(2, 4).map(({ id }) => ({ messageId: messageId(5), targetBotId: id, runId: id, threadId: null, status: 'running' as const })),
    }))
    // Of the six runs the first four are running and the last two are queued, so both states can
    // be seen.
    brain.handle('chat.runs', () => messages.map(({ id, botId, conversationId }, index) => (
      { id, botId: botId ?? '', conversationId, groupId: group.id, messageId: id, status: index < 4 ? 'running' as const : 'queued' as const })))
  }} />
}

/** A group before anything was said. */
export function GroupBeginning() {
  // The same crowd, but with no messages and no `prepare`: only what `playGroup` answers is there.
  const members = crowd
  return <Example group={exampleGroup(members, { name: long })} members={members} messages={[]} />
}

/**
 * Two padded digits keep the length of a UUID for 0 to 99: 3 ends in 0303, and 90 in 0390.
 */
const messageId = (index: number): string => `00000000-0000-4000-8000-0000000003${String(index).padStart(2, '0')}`
/**
 * Minutes are passed on as seconds so that fractions work: 2.5 becomes 150 seconds, which is
 * 08:02:30. The month counts from zero, so 2 is March.
 */
const at = (minute: number): string => new Date(Date.UTC(2026, 2, 4, 8, 0, minute * 60)).toISOString()

/**
 * By default a finished answer whose run has the id of the message. `changes` come last, so a
 * user's message can set its role and clear its Bot and run.
 */
const messageOf = (conversationId: string, index: number, content: string, changes: Partial<Message>): Message => ({
  id: messageId(index), conversationId, role: 'assistant', content, status: 'done', runId: messageId(index), errorCode: null, usage: null,
  createdAt: at(index), updatedAt: at(index), ...changes,
})

/**
 * Whatever is not `prepare` is passed to `playGroup` as it is.
 */
function Example({ prepare, ...played }: PlayedGroup & { prepare?: (brain: BrainPeer) => void }) {
  const { id: groupId } = played.group
  // The initializer connects the peers once for a mounted example, and before `GroupScreen`
  // renders, so the handlers are there when it first calls. Props that change later do not reach
  // them.
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    playGroup(brain, played)
    // Runs after `playGroup`, so the example's own handlers are registered last.
    prepare?.(brain)
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  return (
    <RpcContext value={rpc}>
      <NavigationProvider>
        <ComposerDraftProvider>
          <WorkspaceProvider>
            <div style={{ display: 'grid', height: '100vh' }}><GroupScreen groupId={groupId} view={{ name: 'chat', groupId }} /></div>
          </WorkspaceProvider>
        </ComposerDraftProvider>
      </NavigationProvider>
    </RpcContext>
  )
}
