/*
 * Renders the plan card and the step decision in a browser against a made-up brain, clicks through
 * them and checks both what is shown and what the brain is asked. Each test registers its answers
 * through `show`, which picks the component by the shape of the card. Members, group, plan and
 * message id are shared by the tests, so a test that needs another state spreads a copy and leaves
 * `plan` as it is.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { GroupPlanCard } from '#contract/groups/planCard.ts'
import type { GroupPlanProgress } from '#contract/groups/planProgress.ts'
import type { GroupWorkflowDecision } from '#contract/groups/workflow.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import { GallerySettings } from '../../gallery/GallerySettings.tsx'
import { exampleGroup, exampleMembers } from '../exampleGroup.ts'
import { ExamplePlace } from '../ExamplePlace.tsx'
import { examplePlan, exampleProgress } from './examplePlan.ts'
import { type GroupLink, GroupLinkContext } from '../link.ts'
import { PlanCard } from './PlanCard.tsx'
import { StepDecision } from './StepDecision.tsx'

const members = exampleMembers('Rosa', 'Anna', 'Ben')
const group = exampleGroup(members)
/**
 * The first step names nobody and so falls to the first member, Rosa; the second is Anna's. The
 * names expected further down rest on this.
 */
const plan = examplePlan(group.id, members, 'Tides', [{ id: 'facts', title: 'Collect facts' }, { id: 'guide', title: 'Write the guide', dependsOn: ['facts'], by: members[1] }])
const messageId = crypto.randomUUID()

async function show(prepare: (brain: BrainPeer) => void, card: GroupPlanCard | GroupWorkflowDecision, link: GroupLink = {}) {
  // Stored ahead of the render, because the tests look for buttons and texts by their English
  // words.
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  // Only a plan card has a `plan`, so this check also narrows the type for both branches.
  const shown = 'plan' in card ? <PlanCard messageId={messageId} card={card} /> : <StepDecision decision={card} />
  await render(
    <GallerySettings>
      <ExamplePlace group={group} members={members} prepare={prepare}><GroupLinkContext value={link}>{shown}</GroupLinkContext></ExamplePlace>
    </GallerySettings>,
  )
}

// The same click leads to another decision depending on the card: pending gives `start`, pending
// with relaxations gives `start_relaxed`, and starting gives `check`.
test.each([
  { name: 'a plan is started', card: plan, button: 'Start', decision: 'start' },
  {
    name: 'a plan that asks for less is started knowingly', button: 'Start all the same', decision: 'start_relaxed',
    card: { ...plan, relaxations: [{ stepId: 'facts', targetId: 'there', kind: 'check' }] } satisfies GroupPlanCard,
  },
  { name: 'a start that nobody heard of any more is looked into', card: { ...plan, status: 'starting' } satisfies GroupPlanCard, button: 'See whether it has started', decision: 'check' },
])('$name', async ({ card, button, decision }) => {
  const decided = vi.fn<(request: unknown) => void>()
  await show((brain) => brain.handle('groups.plan.resolve', (request) => {
    decided(request)
    return card
  }), card)
  await page.getByRole('button', { name: button, exact: true }).click()
  // The request may arrive after the click has resolved, hence the polling. Comparing the whole
  // list asks for exactly one request at that moment.
  await expect.poll(() => decided.mock.calls).toEqual([[{ groupId: group.id, messageId, decision }]])
})

test('what should be another way is told to the coordinator, and stays written when it could not be sent', async () => {
  // The first sending fails and each later one succeeds, so a single test covers the failure and
  // the second try.
  const told = vi.fn<(text: string) => Promise<boolean>>().mockResolvedValueOnce(false).mockResolvedValue(true)
  const decided = vi.fn<(decision: string) => void>()
  await show((brain) => brain.handle('groups.plan.resolve', ({ decision }) => {
    decided(decision)
    return plan
  }), plan, { sendChanges: told })
  await page.getByRole('button', { name: 'Ask for changes' }).click()
  const field = page.getByRole('textbox', { name: 'Ask for changes' })
  await field.fill(' Add pictures ')
  await page.getByRole('button', { name: 'Send' }).click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  // The spaces around the text are still there: a failed sending leaves the field as it was typed,
  // while the coordinator is told the trimmed text.
  await expect.element(field).toHaveValue(' Add pictures ')
  await page.getByRole('button', { name: 'Send' }).click()
  // The field goes away after the sending that succeeded, so both calls can be read below without
  // polling.
  await expect.element(field).not.toBeInTheDocument()
  expect(told.mock.calls).toEqual([['Add pictures'], ['Add pictures']])
  expect(decided).toHaveBeenCalledWith('modify')
})

test('a plan that can’t mend itself asks how to go on, and one that a newer took the place of asks nothing', async () => {
  const card: GroupPlanCard = { ...plan, status: 'started' }
  // Replaced as a whole, never changed in place; the handler reads the variable at each call and
  // so answers with the newest.
  let progress: GroupPlanProgress = exampleProgress(card, [{ status: 'passed', verdict: { verdict: 'fail', failures: ['No sources'] } }], { choice: { kind: 'replan_limit', stepIds: ['facts'] } })
  let brain: BrainPeer | undefined
  const filled = vi.fn<(text: string) => void>()
  await show((peer) => {
    // Kept so that the test can send an event itself once the card is shown.
    brain = peer
    peer.handle('groups.plan.progress', () => progress)
    // The goal of the new plan is only in this answer and not in the progress that is kept; it is
    // what `fill` has to receive.
    peer.handle('groups.plan.choose', () => {
      progress = { ...progress, status: 'failed', stoppedReason: 'replan_limit', choice: undefined }
      return { ...progress, newPlanGoal: 'A guide to the tides' }
    })
  }, card, { fill: filled })
  // The step's status is passed, yet its verdict failed with one failure, and the verdict is told
  // before the status.
  await expect.element(page.getByText('Found one fault · Rosa')).toBeVisible()
  await page.getByRole('button', { name: 'Plan anew' }).click()
  await expect.element(page.getByText('it was planned anew many times')).toBeVisible()
  expect(filled).toHaveBeenCalledWith('A guide to the tides')

  // The run told of now has another id than the card, which is how the card learns that it was
  // replaced.
  progress = { ...progress, workflowRunId: crypto.randomUUID(), status: 'running' }
  // `usePlanProgress` reads again on this event when the group is its own; without it the new
  // progress would stay unread.
  brain?.emit('groups.changed', { groupId: group.id, reason: 'updated' })
  await expect.element(page.getByText('A newer plan took its place')).toBeVisible()
  // The progress says running, but that is the newer run, so this card must not offer to stop it.
  await expect.element(page.getByRole('button', { name: 'Stop the plan' })).not.toBeInTheDocument()
})

test('a step that can’t go on is given to another member', async () => {
  const decision: GroupWorkflowDecision = {
    groupId: group.id, workflowRunId: plan.id, stepId: 'guide', title: 'Write the guide', ownerBotId: members[1]!.id, attempt: 0, state: 'pending', reasonCode: 'delivery_failed',
  }
  const resolved = vi.fn<(request: unknown) => void>()
  await show((brain) => brain.handle('groups.workflow.resolve', (request) => {
    resolved(request)
    return { ok: true }
  }), decision)
  await page.getByRole('combobox', { name: 'Give it to somebody else' }).click()
  // Anna has the step already and is not offered. The click on Ben that follows proves that the
  // list was open at all.
  await expect.element(page.getByRole('option', { name: 'Anna' })).not.toBeInTheDocument()
  await page.getByRole('option', { name: 'Ben' }).click()
  await expect.element(page.getByText('“Write the guide” went to Ben.')).toBeVisible()
  // Names only the fields that matter here; the request may carry others.
  expect(resolved).toHaveBeenCalledWith(expect.objectContaining({ action: 'reassign', ownerBotId: members[2]!.id }))
})
