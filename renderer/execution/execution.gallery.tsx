/*
 * Shows the execution views in two states, one with a bit of everything and one that is overfull.
 * Both hand their work to Example, which builds a brain from it and puts its peer into the
 * context. Beside then reads the work back through useTopicExecution, so the views get their data
 * by calls and events and not straight from the work. Buttons pressed here therefore reach the
 * handlers of exampleExecution.
 */
import { useState } from 'react'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import styles from '../gallery/sidePane.module.css'
import { useWords } from '../gallery/useWords.ts'
import { SidePane } from '../sidePane/SidePane.tsx'
import { useSidePane } from '../sidePane/useSidePane.ts'
import { ExecutionCards } from './cards/ExecutionCards.tsx'
import { ExecutionLinkContext } from './cards/link.ts'
import { PauseLine } from './cards/PauseLine.tsx'
import { exampleCommand, exampleExecution, exampleReply, exampleScope, exampleStep, exampleTask, type ExampleWork } from './exampleExecution.ts'
import { ExecutionPanel } from './ExecutionPanel.tsx'
import { TasksButton } from './TasksButton.tsx'
import { TasksPane } from './TasksPane.tsx'
import { useTopicExecution } from './topicExecution.ts'

/** What a Bot has to do, beside its conversation. */
export function Tasks() {
  const say = useWords()
  // The steps cover each status the plan list draws, and with the third of five in progress the
  // heading counts 3 of 5. Tasks and commands stand with the highest index first, which is also
  // the latest start. The ended command began at minute 1 and stopped at minute 4.
  return (
    <Example
      work={{
        mode: 'plan',
        goal: say('让登录在服务器重启后仍然有效', 'Keep people signed in when the server restarts'),
        steps: [
          exampleStep(1, say('找出会话存放的位置', 'Find where sessions are kept'), 'done'),
          exampleStep(2, say('为会话新建一张表', 'Make a table for sessions'), 'done'),
          exampleStep(3, say('把会话从内存移到数据库', 'Move sessions from memory into the database'), 'in_progress'),
          exampleStep(4, say('向所有用户发送邮件', 'Write to all users'), 'cancelled'),
          exampleStep(5, say('用真实的浏览器试一遍', 'Try it with a real browser')),
        ],
        tasks: [
          exampleTask(3, say('给数据库做备份', 'Back up the database'), { status: 'interrupted', needsVerification: true }),
          exampleTask(2, say('检查移动端的登录', 'Look at how the phones sign in')),
          exampleTask(1, say('列出所有读取会话的地方', 'List every place that reads a session'), {
            status: 'done', result: say('共有 **4** 处：\n\n- `login.ts`\n- `logout.ts`', 'There are **four**:\n\n- `login.ts`\n- `logout.ts`'),
          }),
        ],
        commands: [
          exampleCommand(2, 'npm run dev -- --port 5173', { ports: [5173, 5174], continuation: 'none' }),
          exampleCommand(1, 'npm test', { status: 'exited', exitCode: 1, endedAt: '2026-03-04T08:04:00.000Z', continuation: 'resumed' }),
        ],
      }}
    />
  )
}

/** As much as there can be, with names that are far too long. */
export function ManyTasks() {
  // The first part offers hardly a place to break a line, the rest is ordinary words, so both ways
  // of overflowing show. The space at the end keeps repeated copies apart.
  const long = 'Rename_every_variable_whose_name_says_nothing_in_src/server/sessions/store/database/migrations and explain each of them in a sentence. '
  // The remainders mix the cases: steps 1, 6, 11 and so on have long titles, and steps 0 to 11 are
  // done. Every fourth task has the long title and every third one failed, so task 0 is both. The
  // ports run from 50000 to 50015.
  return (
    <Example
      work={{
        goal: long.repeat(6),
        steps: Array.from({ length: 50 }, (_, index) => exampleStep(index, index % 5 === 1 ? long.repeat(3) : `Page ${index}`, index < 12 ? 'done' : 'pending')),
        tasks: Array.from({ length: 50 }, (_, index) => exampleTask(index, index % 4 ? `Page ${index}` : long, { status: index % 3 ? 'done' : 'error' })),
        commands: [exampleCommand(1, long.repeat(3), { ports: Array.from({ length: 16 }, (_, index) => 50_000 + index) })],
      }}
    />
  )
}

function Example({ work }: { work: ExampleWork }) {
  // The initializer keeps one brain across renders, and with it the changed plan and the archive.
  // A later change of work isn't picked up.
  const [{ peer }] = useState(() => exampleExecution(work))
  return <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}><NavigationProvider><Beside /></NavigationProvider></RpcContext>
}

/**
 * A component of its own, because its hooks need the contexts that Example provides around it.
 */
function Beside() {
  const say = useWords()
  const pane = useSidePane(true)
  const execution = useTopicExecution(exampleScope.botId, exampleScope.conversationId)
  // Selects the task before the pane is shown. Without an id, undefined is passed on as the
  // selection.
  const open = (taskId?: string): void => {
    execution?.select(taskId)
    pane.show('tasks')
  }
  return (
    <main data-wide={pane.wide || undefined} className={styles['page']}>
      <div>
        {execution && (
          <>
            <TasksButton execution={execution} isOpen={pane.open} onToggle={() => pane.toggle('tasks')} />
            <ExecutionPanel execution={execution} onOpen={() => pane.show('tasks')} />
            <ExecutionLinkContext value={{ execution, open }}>
              <PauseLine message={{ ...exampleReply, usage: { executionPause: { reason: 'blocked', summary: say('测试服务器没有响应。', 'The test server does not answer.') } } }} />
              <ExecutionCards message={exampleReply} />
            </ExecutionLinkContext>
          </>
        )}
      </div>
      {pane.open && <SidePane pane={pane} slots={[{ id: 'tasks', content: execution && <TasksPane execution={execution} /> }]} />}
    </main>
  )
}
