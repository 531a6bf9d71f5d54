/*
 * Shows the tasks pane of a group in three situations: a plan with tasks in different states, one
 * task that failed, and a list of forty. Each builds its members, group and tasks, then hands them
 * to `Example`, which registers the answers to the calls and renders `Beside`. `Beside` keeps the
 * thread that is open, so that one can go from the list to a task and back.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { GroupTaskBrief } from '#contract/groups/brief.ts'
import type { Group } from '#contract/groups/group.ts'
import type { GroupTask } from '#contract/groups/task.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import styles from '../../gallery/sidePane.module.css'
import { useWords } from '../../gallery/useWords.ts'
import { SidePane } from '../../sidePane/SidePane.tsx'
import { useSidePane } from '../../sidePane/useSidePane.ts'
import { exampleGroup, exampleMembers } from '../exampleGroup.ts'
import { ExamplePlace } from '../ExamplePlace.tsx'
import { examplePlan, exampleProgress } from '../plans/examplePlan.ts'
import { exampleGroupTask, playTasks } from './exampleTasks.ts'
import { GroupTasksPane } from './GroupTasksPane.tsx'

/** The plan of a group, with what its members work on and have done. */
export function GroupTasks() {
  const say = useWords()
  const members = exampleMembers(say('小红', 'Rosa'), say('阿宁', 'Anna'), say('老周', 'Ben'))
  const group = exampleGroup(members)
  // The first member is skipped; tasks without an `assigneeBotId` fall to the second, here `anna`.
  const [, anna, ben] = members
  const plan = examplePlan(group.id, members, say('更快的首页', 'A faster home page'), [
    { id: 'speed', title: say('找出慢的原因', 'Find out why it is slow'), by: anna }, { id: 'page', title: say('改好首页', 'Mend the page'), by: ben, dependsOn: ['speed'] },
  ], { status: 'started' })
  // Gives two open tasks and one closed: the first runs by default, the second waits for the
  // person, the third is done.
  const tasks = [
    exampleGroupTask(group, 1, say('找出慢的原因', 'Find out why it is slow')),
    exampleGroupTask(group, 2, say('列出所有图片', 'List all pictures'), { assigneeBotId: ben?.id ?? '', activity: { state: 'waiting', waitingForUser: true } }),
    exampleGroupTask(group, 3, say('写一段说明', 'Write a note'), { status: 'done', summary: say('写好了。', 'It is written.') }),
  ]
  return (
    <Example group={group} members={members} tasks={tasks} prepare={(brain) => {
      brain.handle('groups.plan.current', () => ({ messageId: plan.id, card: plan }))
      brain.handle('groups.plan.progress', () => exampleProgress(plan, [{ status: 'running' }]))
    }} />
  )
}

/** One of them that can't go on. */
export function GroupTask() {
  const say = useWords()
  const members = exampleMembers(say('小红', 'Rosa'), say('阿宁', 'Anna'), say('老周', 'Ben'))
  const group = exampleGroup(members)
  const [, anna, ben] = members
  const title = say('找出首页慢的原因', 'Find out why the home page is slow')
  // With a `failure` the activity leads to the failed branch of `TaskTrouble`; the code is not
  // `budget_exhausted`, so no budget is offered.
  const task = exampleGroupTask(group, 1, title, { activity: { state: 'error', failure: { runId: group.id, code: 'quota_exhausted' } } })
  // Step 1 of 3, with one of each kind: a file delivered and one still missing, a check that the
  // program passed and one that waits for a person.
  const brief: GroupTaskBrief = {
    workflowRunId: group.id, total: 3, skill: null, previous: [], inputFiles: [], inputs: [], workspace: 'own', folder: { path: '/home/rosa/website', label: 'website' },
    step: { stepId: 'speed', index: 1, title, ownerBotId: anna?.id ?? '', status: 'running' },
    next: [{ stepId: 'page', index: 2, title: say('改好首页', 'Mend the page'), ownerBotId: ben?.id ?? '', status: 'waiting' }],
    task: say('测量首页加载的每个文件，**从最慢的开始**列出。', 'Measure each file that the home page loads, and list them **slowest first**.'),
    deliverables: [
      { id: 'list', path: 'speed.md', kind: 'md', delivered: true, deliveredAt: task.createdAt, open: null },
      { id: 'table', path: 'speed.xlsx', kind: 'xlsx', delivered: false, deliveredAt: null, open: null },
    ],
    acceptance: [
      { id: 'there', check: 'exists', text: null, deliverable: 'speed.md', by: 'program', state: 'pass' },
      { id: 'clear', check: 'manual', text: say('看得懂', 'Everybody understands it'), deliverable: null, by: 'person', state: 'waiting' },
    ],
  }
  // Its own thread id opens the task at once instead of the list.
  return <Example group={group} members={members} tasks={[task]} threadId={task.threadConversationId} prepare={(brain) => brain.handle('groups.tasks.brief', () => brief)} />
}

/** As many as a long topic has, with names that are far too long. */
export function ManyGroupTasks() {
  // The underscores leave no space to break at, which tries the layout with one very long word.
  const long = 'Compare_every_supplier_of_international_shipping_containers with all that is known of them'
  const members = exampleMembers(long, long, 'Ann', 'Bo', '小明', 'Donaudampfschifffahrtskapitän')
  const group = exampleGroup(members)
  // Each third title is the long one, from index 0 on; `index % 6` deals the tasks to the six
  // members in turn, so index 7 goes to the second.
  const tasks = Array.from({ length: 40 }, (_, index) => exampleGroupTask(group, index, index % 3 ? `Page ${index}` : long, { assigneeBotId: members[index % 6]?.id ?? '' }))
  return <Example group={group} members={members} tasks={tasks} />
}

interface ExampleProps {
  group: Group
  members: readonly Bot[]
  tasks: readonly GroupTask[]
  threadId?: string
  prepare?: (brain: BrainPeer) => void
}

function Example({ group, members, tasks, prepare, ...shown }: ExampleProps) {
  // `prepare` comes second, because some examples answer a method again that `playTasks` has
  // answered, such as `groups.plan.current`.
  const play = (brain: BrainPeer): void => {
    playTasks(brain, tasks)
    prepare?.(brain)
  }
  return <ExamplePlace group={group} members={members} prepare={play}><Beside group={group} members={members} {...shown} /></ExamplePlace>
}

function Beside({ group, members, threadId: first }: Pick<ExampleProps, 'group' | 'members' | 'threadId'>) {
  const pane = useSidePane(true)
  // `first` counts only for the first render; after that `open` decides.
  const [threadId, open] = useState(first)
  const tasks = <GroupTasksPane group={group} members={members} threadId={threadId} open={open} />
  // `tab` is set over that of the pane, so that it matches the one slot there is.
  return <main className={styles['page']}><div /><SidePane pane={{ ...pane, tab: 'tasks' }} slots={[{ id: 'tasks', content: tasks }]} /></main>
}
