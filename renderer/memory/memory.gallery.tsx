/*
 * Renders two sample screens of the memory interface, a dialog and the notices below a message, on
 * invented memories and proposals. ExampleBrain wraps both: it registers the answers on one end of
 * a connected pair of peers and hands the other end down through RpcContext. Noticed has to be
 * rendered inside it, since useMemoryNotices takes its peer from that context.
 */
import { type ReactNode, useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import { Events } from '#contract/events.ts'
import type { Memory } from '#contract/memory/memory.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { WorkspaceContext } from '../base/workspace.ts'
import { WorkspaceStore } from '../base/workspaceStore.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { Exhibit, Exhibition } from '../gallery/Exhibit.tsx'
import { useWords } from '../gallery/useWords.ts'
import { Dialog } from './about-you.dialog.tsx'
import { answerMemories, exampleMemory, exampleProposal } from './exampleMemories.ts'
import { MessageMemoryNotices } from './notices/MessageMemoryNotices.tsx'
import { MemoryNoticesContext, useMemoryNotices } from './notices/useMemoryNotices.ts'

/**
 * Made once for the module, so that the proposals from ExampleBrain and the message in Noticed
 * carry the same ids. MessageMemoryNotices leaves out whatever has another messageId.
 */
const messageId = crypto.randomUUID()
const botId = crypto.randomUUID()
const at = '2026-03-04T08:15:00.000Z'

/** What all Bots know of the person. */
export function AboutYou() {
  const say = useWords()
  const own = { scope: 'user', ownerId: 'user' } as const
  return (
    <ExampleBrain
      memories={[
        exampleMemory(say('女儿叫 Ida，三月过生日。', 'Has a daughter called Ida, whose birthday is in March.'), 'about_you', own),
        exampleMemory(say('喜欢简短的回答，先说结论。', 'Prefers short answers that begin with the conclusion.'), 'about_you', { ...own, sources: [] }),
        exampleMemory(say('在一家玫瑰园工作，负责两百株玫瑰。', 'Works in a rose garden and looks after two hundred roses there, most of them climbers on the south wall.'), 'work', own),
        exampleMemory(say('旧的电话号码。', 'The old phone.'), null, { ...own, archivedAt: at }),
      ]}
    >
      <Dialog state={{}} close={() => {}} />
    </ExampleBrain>
  )
}

/** What a conversation tells of memories, below the message that they came from. */
export function MemoryNotices() {
  const say = useWords()
  return (
    <ExampleBrain memories={[]}>
      <Exhibition>
        <Exhibit name={say('对话中的记忆', 'Memories in a conversation')} wide><Noticed /></Exhibit>
      </Exhibition>
    </ExampleBrain>
  )
}

function Noticed() {
  const notices = useMemoryNotices(botId)
  const message: Message = { id: messageId, conversationId: botId, role: 'assistant', content: '', status: 'done', runId: null, errorCode: null, usage: null, createdAt: at, updatedAt: at }
  return <MemoryNoticesContext value={notices}><div><MessageMemoryNotices message={message} /></div></MemoryNoticesContext>
}

function ExampleBrain({ memories, children }: { memories: readonly Memory[]; children: ReactNode }) {
  const say = useWords()
  // The state initializer keeps one peer for as long as the component is mounted. A new peer at
  // each render would make useMemoryNotices build a new store each time and read again. The
  // proposals therefore also keep the wording of the first render.
  const [peer] = useState(() => {
    const [page, brain] = connectedPeers(Methods, Events)
    const wish = exampleProposal(say('每次修改后运行测试。', 'Run the tests after each change.'), { scope: 'user', ownerId: 'user', botId, messageId })
    answerMemories(brain, memories, [wish])
    // Has to be recent: a notice that is 12 seconds old or more when the store first sees it is
    // dismissed without being shown.
    const done = exampleProposal(say('玫瑰在傍晚浇水。', 'Water the roses in the evening.'), { botId, messageId, status: 'accepted', createdAt: new Date().toISOString() })
    const bot = {
      id: botId, name: 'Rosalind', isMain: true, category: 'chat', systemPrompt: '', avatarShape: 'cat', avatarColor: 'teal', avatarEyes: 'dot',
      modelProvider: null, modelId: null, thinkingLevel: 'off', createdAt: at, updatedAt: at,
    } as const
    // The bot's id must be the one asked for, or the store drops the answer. An accepted proposal
    // belongs under undoable, because the store keeps only pending ones out of proposals.
    brain.handle('bots.profile', () => ({ bot, memories: [], proposals: [wish], undoable: [done], permissionOverrides: {} }))
    return page
  })
  const [workspace] = useState(() => new WorkspaceStore())
  return (
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <NavigationProvider><WorkspaceContext value={workspace}>{children}</WorkspaceContext></NavigationProvider>
    </RpcContext>
  )
}
