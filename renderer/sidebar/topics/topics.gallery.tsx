/*
 * Sets up the topic list with made-up data and no real backend. A connected pair of peers stands
 * in between: the components call one end, and the handler on the other answers `topics.list` from
 * an array in memory, with search and paging. A fixed workspace gives two of the topics something
 * to show as work. All of it is built once, when the component mounts.
 */
import { useState } from 'react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { Topic } from '#contract/topics/methods.ts'

import { NavigationProvider } from '../../base/NavigationProvider.tsx'
import { RpcContext } from '../../base/rpc.ts'
import { emptyWorkspace, type Workspace, WorkspaceContext } from '../../base/workspace.ts'
import { connectedPeers } from '../../common/testPeers.ts'
import { topicsOfBot } from '../../common/topicOwner.ts'
import { useWords } from '../../gallery/useWords.ts'
import { TopicPopover } from './TopicPopover.tsx'
import { Topics } from './Topics.tsx'

const botId = '00000000-0000-4000-8000-000000000001'
const owner = topicsOfBot(botId)
/**
 * Padded to a fixed length, so 5 ends in 100000000005 and no index meets the Bot's own id.
 */
const idOf = (index: number): string => `00000000-0000-4000-8000-1${String(index).padStart(11, '0')}`

/** Five thousand topics of one Bot. */
export function TopicList() {
  const say = useWords()
  // An initializer runs once, so the peers, the handler and the times stay the same through later
  // renders.
  const [{ rpc, workspace }] = useState(() => {
    const titles = [
      say('三封给房东的信', 'Three letters to the landlord'),
      say('把去年所有账单按月份和类别整理成一张表，并找出重复的订阅', 'Sort all bills of last year by month and kind, and find subscriptions that are paid twice'),
      say('周末徒步', 'A hike for the weekend'),
      say('花园', 'Garden'),
    ]
    const now = Date.now()
    const topics = Array.from({ length: 5000 }, (_, index): Topic => {
      // The gaps grow with the square of the index, in steps of 20 minutes: 0, 20, 80, 180. The
      // topics are thus sorted from the latest and reach through all periods.
      const at = new Date(now - index * index * 1_200_000).toISOString()
      // Topics 1, 4, 7 and so on have a folder; spreading `false` adds nothing to the others.
      const folder = index % 3 === 1 && { workplaceFolderId: idOf(1), workplaceFolderName: say('家庭账本', 'Household') }
      return { ...folder, id: idOf(index), kind: 'dm', botId, title: `${titles[index % titles.length]}${index < 4 ? '' : ` ${index}`}`, veskSessionFile: null, createdAt: at, updatedAt: at }
    })
    const [peer, brain] = connectedPeers(Methods, Events)
    brain.handle('topics.list', ({ before, limit, query = '', archived }) => {
      // The archived list is empty here, whatever is searched for.
      const found = archived ? [] : topics.filter(({ title = '' }) => title.toLowerCase().includes(query.toLowerCase()))
      // Without `before` nothing is found, and -1 + 1 starts at the top; otherwise the page begins
      // right after that topic.
      const start = found.findIndex(({ id }) => id === before) + 1
      return found.slice(start, start + (limit ?? 50))
    })
    // Topic 2 has a run and topic 3 an open request, both among the first rows.
    const known: Workspace = {
      ...emptyWorkspace,
      runs: new Map([[idOf(2), { botId, conversationId: idOf(2), state: 'running' }]]),
      requests: new Map([['request', { botId, runId: idOf(3), conversationId: idOf(3) }]]),
    }
    return {
      rpc: { peer, state: 'ready', consumeNavigation: () => {} } as const,
      workspace: { getSnapshot: () => known, subscribe: () => () => {}, refresh: async () => {}, more: async () => {} },
    }
  })
  return (
    <RpcContext value={rpc}>
      <NavigationProvider>
        <WorkspaceContext value={workspace}>
          <main style={{ padding: 24 }}>
            <TopicPopover title={say('三封给房东的信', 'Three letters to the landlord')}>
              <Topics owner={owner} conversationId={idOf(0)} />
            </TopicPopover>
          </main>
        </WorkspaceContext>
      </NavigationProvider>
    </RpcContext>
  )
}
