import { useMemo, useState } from 'react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { ListedPersonalTodo } from '#contract/todos/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { SettingsContext, useSettings } from '../base/settings.ts'
import { emptyWorkspace, WorkspaceContext } from '../base/workspace.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { addDays, dayKey, today } from '../kit/dates/day.ts'
import { useWords } from '../gallery/useWords.ts'
import { PersonalTodoList } from './PersonalTodoList.tsx'
import { TodoEditing } from './TodoEditing.tsx'
import { lastDay, firstDay, localDeadline } from './todoDays.ts'

/**
 * A workspace that stays empty: the snapshot is the same object at each call, and subscribing does
 * nothing but return an unsubscribe that does nothing.
 */
const source = { getSnapshot: () => emptyWorkspace, subscribe: () => () => {}, refresh: async () => {}, more: async () => {} }

function Todos({ view, todos }: { view: 'list' | 'calendar'; todos: readonly ListedPersonalTodo[] }) {
  const context = useSettings()
  const [peer] = useState(() => {
    const [page, brain] = connectedPeers(Methods, Events)
    const of = (status: string) => todos.filter((todo) => todo.status === status)
    brain.handle('personalTodos.list', ({ status, before, from, to }) => {
      // The first answer holds all that match, whatever the limit, so nothing is left for a
      // request with a cursor.
      if (before !== undefined) return []
      return of(status).filter((todo) => from === undefined || to === undefined || (todo.dueAt !== null && firstDay(todo) <= to && lastDay(todo) >= from))
    })
    brain.handle('personalTodos.counts', () => ({ open: of('open').length, done: of('done').length }))
    brain.handle('personalTodos.undatedCount', () => of('open').filter(({ dueAt }) => dueAt === null).length)
    return page
  })
  const settings = useMemo(() => {
    const { settings: known } = context
    // The order decides: the defaults stand in for settings that aren't known, those that are
    // known replace them, and the view comes last so that a stored one can't change which example
    // is shown.
    return { ...context, settings: { language: 'en', theme: 'light', onboardingCompleted: true, openAtLogin: false, showTrayIcon: true, closeToTrayHintShown: false, ...known, personalTodoView: view } as const }
  }, [context, view])
  return (
    <SettingsContext value={settings}>
      <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
        <WorkspaceContext value={source}>
          <NavigationProvider>
            <main style={{ height: '100%', paddingTop: 24, overflowY: 'auto' }}>
              <TodoEditing><PersonalTodoList peer={peer} /></TodoEditing>
            </main>
          </NavigationProvider>
        </WorkspaceContext>
      </RpcContext>
    </SettingsContext>
  )
}

function useExamples(): ListedPersonalTodo[] {
  const say = useWords()
  // Kept in state, so that a new render leaves the times of creation as they are.
  const [at] = useState(() => new Date().toISOString())
  // The key of a day counted from today: -1 is yesterday, 0 today, 2 the day after tomorrow.
  const day = (distance: number): string => dayKey(addDays(today(), distance))
  const note = (title: string, fields: Partial<ListedPersonalTodo> = {}): ListedPersonalTodo => ({
    id: crypto.randomUUID(), title, dueAt: null, status: 'open', sourceBotId: null, sourceConversationId: null, createdAt: at, updatedAt: at, ...fields,
  })
  // One id serves as bot, conversation and message. The example with an origin uses it for its
  // source fields as well, so that both name the same bot and conversation.
  const id = crypto.randomUUID()
  const origin = {
    botId: id, botName: 'Rosa', groupId: null, groupName: null, conversationId: id, conversationKind: 'dm', messageId: id, conversationTitle: say('搬家', 'Moving house'),
  } as const
  // Between them these cover a day that has passed, a deadline with a time, a span of several
  // days, a title long enough to wrap with an origin, one without a date, and two that are done.
  return [
    note(say('退还旧公寓的钥匙', 'Give back the keys to the old flat'), { dueAt: day(-1), color: 'coral', sticker: 'home' }),
    note(say('给牙医打电话', 'Call the dentist'), { dueAt: localDeadline(day(0), '23:30'), sticker: 'phone', color: 'sky' }),
    note(say('去里斯本', 'Lisbon'), { dueAt: day(2), endAt: day(6), color: 'mint', sticker: 'plane' }),
    note(say('准备搬家的箱子，并提前问一问楼下的邻居能不能借用他们的手推车', 'Get boxes for the move, and ask the neighbours downstairs in good time whether their trolley can be borrowed'), { dueAt: day(3), color: 'lavender', origin, sourceBotId: id, sourceConversationId: id }),
    note(say('读完那本关于桥梁的书', 'Finish the book about bridges'), { color: 'lemon', sticker: 'book' }),
    note(say('交电费', 'Pay the electricity bill'), { dueAt: day(-3), status: 'done', color: 'stone' }),
    note(say('给奶奶买蛋糕', 'A cake for grandmother'), { dueAt: day(0), status: 'done', color: 'blossom', sticker: 'cake' }),
  ]
}

export const TodosEmpty = () => <Todos view="list" todos={[]} />
export const TodosListed = () => <Todos view="list" todos={useExamples()} />
export const TodosCalendar = () => <Todos view="calendar" todos={useExamples()} />
