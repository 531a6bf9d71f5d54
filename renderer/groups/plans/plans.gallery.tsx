/*
 * Shows plan cards and a step decision filled with made-up data. Both exhibits build a card, copy
 * it under another id as a started one, derive progress from that copy and hand everything to
 * `Example`. `Example` answers each question about progress with that one object, whichever run is
 * asked about, so its run id fits the started card alone.
 */
import type { ReactNode } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { GroupPlanProgress } from '#contract/groups/planProgress.ts'
import type { GroupWorkflowDecision } from '#contract/groups/workflow.ts'

import { useWords } from '../../gallery/useWords.ts'
import { exampleGroup, exampleMembers } from '../exampleGroup.ts'
import { ExamplePlace } from '../ExamplePlace.tsx'
import { examplePlan, exampleProgress } from './examplePlan.ts'
import { GroupLinkContext } from '../link.ts'
import { PlanCard } from './PlanCard.tsx'
import { StepDecision } from './StepDecision.tsx'

const messageId = '00000000-0000-4000-8000-000000000401'

/** A plan that waits for the person, one that is under way, and a step that can't go on. */
export function Plans() {
  const say = useWords()
  const members = exampleMembers(say('小红', 'Rosa'), say('阿宁', 'Anna'), say('老周', 'Ben'))
  const group = exampleGroup(members)
  const [, anna, ben] = members
  // `speed` and `words` need nothing, `page` needs both and `review` needs `page`, which makes
  // three layers. Only `speed` brings its own task; for the others `examplePlan` uses the title.
  const steps = [
    { id: 'speed', title: say('找出首页慢的原因', 'Find out why the home page is slow'), by: anna, task: say('测量首页加载的每个文件，**从最慢的开始**列出。', 'Measure each file that the home page loads, and list them **slowest first**.') },
    { id: 'words', title: say('改写首页文字', 'Write the home page anew'), by: ben },
    { id: 'page', title: say('把两者合成新首页', 'Make the new home page of both'), by: anna, dependsOn: ['speed', 'words'] },
    { id: 'review', title: say('检查新首页', 'Review the new home page'), by: ben, dependsOn: ['page'] },
  ]
  const name = say('更快的新首页', 'A faster home page')
  const proposed = examplePlan(group.id, members, name, steps)
  // The id has to differ from the proposed card's, and it must be set before the progress is made,
  // which takes it over as `workflowRunId`.
  const started = { ...proposed, id: '00000000-0000-4000-8000-000000000402', status: 'started' as const }
  // Points at the step that the progress below tells as blocked, with the same attempt, so that
  // card and decision agree.
  const decision: GroupWorkflowDecision = {
    groupId: group.id, workflowRunId: started.id, stepId: 'words', title: say('改写首页文字', 'Write the home page anew'), ownerBotId: ben?.id ?? '', attempt: 2, state: 'pending',
    reasonCode: 'delivery_failed', note: say('words.md · 缺少“联系我们”', 'words.md · Contact'),
  }
  // Three entries for four steps: `review` gets the default and waits, and one of four counts as
  // passed.
  const progress = exampleProgress(started, [{ status: 'passed', workspace: 'merged', verdict: undefined }, { status: 'blocked', attempt: 2 }, { status: 'waiting' }])
  return (
    <Example members={members} progress={progress}>
      <PlanCard messageId={messageId} card={proposed} />
      <PlanCard messageId={messageId} card={started} />
      <StepDecision decision={decision} />
    </Example>
  )
}

/** As many steps as there can be, with names that are far too long, and all that can be said of a plan. */
export function LongPlan() {
  // The underscores leave the first part without a space to wrap at; the rest is long but can
  // wrap.
  const long = 'Compare_every_supplier_of_international_shipping_containers with all that is known of them, and explain each difference in a sentence'
  const members = exampleMembers(long, 'Ann', 'Donaudampfschifffahrtskapitän')
  const group = exampleGroup(members)
  // The first six steps need nothing and each later one needs the step six before it: `s7` waits
  // for `s1`. That gives layers of 6, 6, 6 and 2 steps. Every third title, from `s0` on, is the
  // long one.
  const steps = Array.from({ length: 20 }, (_, index) => ({
    id: `s${index}`, title: index % 3 ? `Step ${index}` : long, by: members[index % 3], dependsOn: index < 6 ? [] : [`s${index - 6}`],
  }))
  // Fifteen of the twenty steps are relaxed. The target `there` is the id of the check that
  // `examplePlan` gives to each step.
  const card = examplePlan(group.id, members, long, steps, {
    status: 'ready', droppedDependencies: 3, disposition: { action: 'relax_check', stepId: 's1', reason: long },
    relaxations: steps.slice(0, 15).map(({ id, title }) => ({ stepId: id, targetId: 'there', kind: 'check', stepTitle: title })),
    startFailure: { code: 'group_plan_member_left', message: { zh: '', en: '' } },
  })
  // The spread brings everything along, so what belongs only to the card before its start is set
  // back to undefined; the dropped dependencies and the disposition stay.
  const started = { ...card, id: '00000000-0000-4000-8000-000000000402', status: 'started' as const, startFailure: undefined, relaxations: undefined }
  // Eight of twenty have passed. The others run with attempt 1, which `stepStateText` tells as the
  // second attempt because it counts from zero.
  const progress = exampleProgress(started, steps.map((_, index) => (
    index < 8 ? { status: 'passed' } : { status: 'running', attempt: 1, workspace: 'conflict', conflictFiles: [long] }
  )), { choice: { kind: 'replan_limit', stepIds: ['s0', 's3'] } })
  return (
    <Example members={members} progress={progress}>
      <PlanCard messageId={messageId} card={card} />
      <PlanCard messageId={messageId} card={started} />
    </Example>
  )
}

function Example({ members, progress, children }: { members: readonly Bot[]; progress: GroupPlanProgress; children: ReactNode }) {
  // `sendChanges` resolves to true, so a request for changes counts as sent although nobody
  // receives it.
  return (
    <ExamplePlace group={exampleGroup(members)} members={members} prepare={(brain) => brain.handle('groups.plan.progress', () => progress)}>
      <GroupLinkContext value={{ sendChanges: async () => true }}>
        <main style={{ display: 'grid', gap: 24, maxWidth: 688, padding: 24, marginInline: 'auto' }}>{children}</main>
      </GroupLinkContext>
    </ExamplePlace>
  )
}
