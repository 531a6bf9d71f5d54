/*
 * Shows the real sidebar on made-up data, without a running backend. One state holds a workspace
 * in a store, the other a pair of connected peers whose far end answers the calls from that same
 * workspace. Both are built once and handed down through the contexts that the components read.
 * The ids and times come from an index, so they are the same on each run.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { AppMenu } from '../app/AppMenu.tsx'
import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { Store } from '../base/stores/store.ts'
import { emptyWorkspace, type Workspace, WorkspaceContext } from '../base/workspace.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { useWords } from '../gallery/useWords.ts'
import { avatarShapes } from '../kit/avatarPaths.ts'
import { avatarColors } from '../kit/tones.ts'
import { placeNames } from './Places.tsx'
import { Sidebar } from './Sidebar.tsx'

const COUNT = 200
/**
 * Pads the index to twelve digits, so each id has the shape of a UUID. Bots use 0 to 199, the
 * topic 700, messages 801 to 803 and sections 900 and 901; new data needs numbers outside these.
 */
const idOf = (index: number): string => `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`
/**
 * Each step goes back 7,200,000 milliseconds, which is two hours, whatever the parameter is
 * called: `at(12)` lies one day before `at(0)`. A higher index is therefore an older conversation.
 */
const at = (minutes: number): string => new Date(Date.UTC(2026, 2, 4, 8) - minutes * 7_200_000).toISOString()

/** Two hundred Bots, of which the first show every state that a conversation can be in. */
export function Conversations() {
  const say = useWords()
  // Built in the initializer so that it happens once and later renders keep the same store. The
  // words are chosen at that moment too.
  const [source] = useState(() => {
    const names = [
      'Vesk',
      say('翻译', 'Translator'),
      say('负责整理每周销售数据并写成报告的助手', 'The one who sums up the sales of the week and writes the report'),
      say('旅行', 'Travel'), say('账目', 'Books'), say('代码审查', 'Code review'), say('园艺', 'Garden'),
    ]
    // The first seven take the names above as they are; after that the names repeat with the
    // index, so number 7 is called `Vesk 7`.
    const bots = Array.from({ length: COUNT }, (_, index): Bot => ({
      id: idOf(index), name: names[index] ?? `${names[index % names.length]} ${index}`, isMain: index === 0, category: 'chat', systemPrompt: '',
      avatarShape: avatarShapes[index % avatarShapes.length] ?? 'blob', avatarColor: avatarColors[(index * 3 + 3) % avatarColors.length] ?? 'blue',
      avatarEyes: 'marks', modelProvider: null, modelId: null, thinkingLevel: 'off', createdAt: at(index), updatedAt: at(index),
    }))
    // The second section starts collapsed. No entry below is put into it, so it also shows a
    // section without rows.
    const section = (index: number, name: string) => ({ id: idOf(900 + index), name, position: index, collapsed: index === 1, createdAt: at(0) })
    const sections = [section(0, say('工作', 'Work')), section(1, say('家里', 'Home'))]
    const last = say('**三封信**都译好了，放在你的文件夹里。', 'All **three letters** are translated and in your folder.')
    // The states hang on the index: 0 is pinned, 1 and 2 are running, 2 also has a request, 3 is
    // unread, 4 has failed, 5 is queued, and 5 and 6 lie in the first section. The keys of
    // `summaries` must match the `conversationKey` of the entries, while `runs` and `requests` go
    // by the bare id.
    const workspace: Workspace = {
      ...emptyWorkspace,
      loading: false,
      inboxCount: 3,
      archivedCount: 2,
      bots,
      sections,
      entries: bots.map(({ id }, index) => ({
        conversationKey: `dm:${id}`, pinnedAt: index === 0 ? at(0) : null, groupId: index === 5 || index === 6 ? idOf(900) : null,
        hiddenAt: null, unread: index === 3, lastReadAt: null,
      })),
      summaries: new Map(bots.map(({ id }, index) => [
        `dm:${id}`, { preview: last, updatedAt: at(index), ...(index === 4 && { failed: 'billing' }) },
      ])),
      runs: new Map([1, 2, 5].map((index) => [idOf(index), { botId: idOf(index), conversationId: idOf(index), state: index === 5 ? 'queued' : 'running' }])),
      requests: new Map([[idOf(2), { botId: idOf(2), runId: idOf(2), conversationId: idOf(2) }]]),
    }
    const store = new Store(workspace)
    // Reading and subscribing go to the store; `refresh` and `more` do nothing, as all the data is
    // there from the start.
    return { getSnapshot: store.getSnapshot, subscribe: store.subscribe, refresh: async () => {}, more: async () => {} }
  })
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    // Returned both as a topic and as a conversation. The second is what lets the messages, which
    // name its id, find their owner, the Bot with index 1.
    const topic = { id: idOf(700), kind: 'dm', botId: idOf(1), title: say('三封信', 'Three letters to the landlord') } as const
    brain.handle('runtime.commands.get', () => ({ paused: null }))
    brain.handle('bots.archived', () => source.getSnapshot().bots.slice(2, 4))
    brain.handle('groups.list', () => source.getSnapshot().groups.slice(0, 1))
    // Only the Bots depend on the query, by a match in the name that ignores case, and at most
    // three are returned. The topic and the three messages come back for any text. No cursor is
    // given, so the button for older messages does not appear.
    brain.handle('search.query', ({ query }) => ({
      bots: source.getSnapshot().bots.filter(({ name }) => name.toLowerCase().includes(query.toLowerCase())).slice(0, 3),
      groups: [],
      topics: [topic],
      conversations: [topic],
      messages: [1, 2, 3].map((index) => ({
        id: idOf(800 + index), conversationId: topic.id, role: 'assistant', content: '', status: 'done', runId: null, errorCode: null, usage: null,
        createdAt: at(index), updatedAt: at(index),
        snippet: say('……信已经译好，语气按你说的更客气一些，日期也改成了下周五', '… the letters are translated, more politely as you asked, and the date is next Friday'),
      })),
    }))
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  return (
    <RpcContext value={rpc}>
      <NavigationProvider>
        <WorkspaceContext value={source}>
          <main style={{ display: 'grid', gridTemplate: 'minmax(0, 1fr) / 280px', height: '100vh' }}>
            <Sidebar current={`dm:${idOf(0)}`} places={placeNames} foot={<AppMenu />} />
          </main>
        </WorkspaceContext>
      </NavigationProvider>
    </RpcContext>
  )
}
