/*
 * Runs the execution interface in a real browser against an example peer, by keyboard and click as
 * a person would. Each test sets up the work it needs, finds elements by role and English name,
 * and waits for what the peer's answers or events change on screen. Where an answer matters, the
 * test sets a handler on the `brain` end and so decides what comes back.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { ExecutionCards } from './cards/ExecutionCards.tsx'
import { ExecutionLinkContext } from './cards/link.ts'
import { exampleExecution, exampleReply, exampleScope, exampleStep, exampleTask, type ExampleWork } from './exampleExecution.ts'
import { ExecutionPanel } from './ExecutionPanel.tsx'
import { TasksButton } from './TasksButton.tsx'
import { TasksPane } from './TasksPane.tsx'
import { useTopicExecution } from './topicExecution.ts'

/**
 * Puts the header button and the pane on one execution, so a change made in the pane can be seen
 * in the button's name. `isOpen` is fixed, which keeps the button there even without work.
 */
function Beside() {
  const execution = useTopicExecution(exampleScope.botId, exampleScope.conversationId)
  return execution && (
    <>
      <TasksButton execution={execution} isOpen onToggle={() => {}} />
      <TasksPane execution={execution} />
    </>
  )
}

async function open(work: ExampleWork) {
  // Set before rendering, since the tests look for English texts.
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  const { peer, brain } = exampleExecution(work)
  await render(<GallerySettings><RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}><NavigationProvider><Beside /></NavigationProvider></RpcContext></GallerySettings>)
  // Handed back so that a test can replace answers after the first render.
  return brain
}

test('a step is ticked or skipped by keyboard, and the header tells how far the plan is', async () => {
  await open({ steps: [exampleStep(1, 'Read'), exampleStep(2, 'Write')] })
  const read = page.getByRole('button', { name: 'Step “Read”', exact: true })
  await expect.element(read).toBeVisible()
  // Focus is set directly, so the step is ticked by the space key without a click before it.
  read.element().focus()
  await userEvent.keyboard(' ')
  // One of two steps is done. Waiting for it also makes sure the first change has arrived before
  // the next keys are pressed.
  await expect.element(page.getByRole('button', { name: 'Tasks 1/2' })).toBeVisible()
  await userEvent.keyboard('{Tab}{Tab}{Enter}')
  const write = page.getByRole('button', { name: 'Step “Write”', exact: true })
  await expect.element(write).toHaveAttribute('title', 'Skipped')
  // The skip must not lose the focus, or a person at the keyboard would have to start over from
  // the top.
  await expect.element(write).toHaveFocus()
})

test('what a Bot is at stands above the field, until a change of its mode leaves nothing to say', async () => {
  // The three steps have three different states, so the name `Step 2 of 3 · Write` shows that the
  // step in progress is picked over the done one and the open one.
  const { peer } = exampleExecution({ mode: 'plan', steps: [exampleStep(1, 'Read', 'done'), exampleStep(2, 'Write', 'in_progress'), exampleStep(3, 'Check')], tasks: [exampleTask(1, 'Look around')] })
  const onOpen = vi.fn<() => void>()
  function Above() {
    const execution = useTopicExecution(exampleScope.botId, exampleScope.conversationId)
    return execution && <ExecutionPanel execution={execution} onOpen={onOpen} />
  }
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  await render(<GallerySettings><RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}><NavigationProvider><Above /></NavigationProvider></RpcContext></GallerySettings>)
  await page.getByRole('button', { name: 'Step 2 of 3 · Write' }).click()
  await page.getByRole('button', { name: '1 subtask at work' }).click()
  // The step and the subtask count both lead to the same place, one call each.
  expect(onOpen).toHaveBeenCalledTimes(2)
  await page.getByRole('button', { name: 'Let it act' }).click()
  // The step in progress and the running subtask still give the panel a reason to stand; what has
  // to go is the hint about planning.
  await expect.element(page.getByText('only plans', { exact: false })).not.toBeInTheDocument()
})

test('a message that a subtask may not have stays, and is sent again as the same one', async () => {
  const task = exampleTask(1, 'Look around')
  const brain = await open({ tasks: [task] })
  const receive = vi.fn<(requestId: string) => void>()
  brain.handle('execution.tasks.message', ({ requestId }) => {
    receive(requestId)
    // The three sends get three answers: the first times out, so nobody knows whether it arrived,
    // the second is deferred and the third delivered.
    if (receive.mock.calls.length === 1) throw new RpcError(RpcErrorCodes.timeout, 'late')
    return { task, delivery: receive.mock.calls.length === 2 ? 'deferred' : 'delivered' }
  })
  const row = page.getByRole('button', { name: 'Look around' })
  const field = page.getByRole('textbox', { name: 'Message to the subtask' })
  await row.click()
  await field.fill('Also the cellar')
  // Leaves with the text unsent. The Enter below sends it without typing it again, so the draft
  // has to outlive the closed subtask.
  await page.getByRole('button', { name: 'Back to the tasks' }).click()
  // Going back returns the focus to the row that was opened.
  await expect.element(row).toHaveFocus()
  await row.click()
  await field.click()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('It isn’t certain', { exact: false })).toBeVisible()
  await page.getByRole('button', { name: 'Send again' }).click()
  await expect.element(page.getByText('did not take it', { exact: false })).toBeVisible()
  await page.getByRole('button', { name: 'Send again' }).click()
  await expect.element(page.getByText('The subtask has your message.')).toBeVisible()
  // The field is emptied once delivery is certain; until then the text is still needed for sending
  // again.
  await expect.element(field).toHaveValue('')
  // Each call holds just its request id, so `flat` gives three ids, and a set of size 1 means they
  // were all the same. With a new id per attempt, a message that had arrived despite the timeout
  // could not be told from a second one.
  expect(new Set(receive.mock.calls.flat()).size).toBe(1)
  await page.getByRole('button', { name: 'Stop the subtask' }).click()
  await expect.element(page.getByRole('status').filter({ hasText: 'Stopped' })).toBeVisible()
})

test('a plan is put away and brought back, and a step is ticked in the plan that the Bot has just changed', async () => {
  const brain = await open({ steps: [exampleStep(1, 'Read')] })
  const step = page.getByRole('button', { name: 'Step “Read”', exact: true })
  await expect.element(step).toBeVisible()
  await page.getByRole('button', { name: 'Archive or delete' }).click()
  await page.getByRole('button', { name: 'Move to the archive' }).click()
  await expect.element(step).not.toBeInTheDocument()
  // `exact` is needed because `Archive or delete` contains this name too.
  await page.getByRole('button', { name: 'Archive', exact: true }).click()
  await page.getByRole('button', { name: 'Archive or delete' }).click()
  await page.getByRole('button', { name: 'Bring back' }).click()
  await expect.element(step).toBeVisible()

  // The Bot's newer plan, at version 9 and with a second step. No event announces it here, so the
  // click below starts from the plan with one step.
  const changed = { ...exampleScope, goal: '', items: [exampleStep(1, 'Read'), exampleStep(2, 'Write')], version: 9, updatedAt: null }
  brain.handle('execution.todo.get', () => changed)
  brain.handle('execution.todo.set', ({ expectedVersion, items }) => {
    // Refuses a change based on another version. The tick can succeed only after the plan has been
    // read again and the change sent with version 9.
    if (expectedVersion !== changed.version) throw new RpcError(RpcErrorCodes.busy, 'execution_changed')
    return { ...changed, items, version: 10 }
  })
  await step.click()
  // The 2 shows that the Bot's new step was kept, and the 1 that the tick went into the new plan.
  await expect.element(page.getByRole('button', { name: 'Tasks 1/2' })).toBeVisible()
  // The conflict is settled without bothering the person.
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('an interrupted subtask goes on once the person has looked at what it may have done', async () => {
  await open({ tasks: [exampleTask(1, 'Back up', { status: 'interrupted', needsVerification: true })] })
  // Matches the beginning, since the row's name may go on after the title.
  await page.getByRole('button', { name: /^Back up/ }).click()
  const resume = page.getByRole('button', { name: 'Go on with it' })
  // Going on could repeat what the subtask has already done, so the button waits for the checkbox.
  await expect.element(resume).toBeDisabled()
  await page.getByRole('checkbox', { name: 'I have checked what it may have done already' }).click()
  await resume.click()
  await expect.element(page.getByText('In progress')).toBeVisible()
  // Once the subtask is in progress again, there is nothing left to resume.
  await expect.element(resume).not.toBeInTheDocument()
})

test('under the reply that made them, a plan and subtasks stand as they are now, and lead to the whole of it', async () => {
  const { peer, brain } = exampleExecution({ steps: [exampleStep(1, 'Read'), exampleStep(2, 'Write')], tasks: [exampleTask(1, 'Look around')] })
  const onOpen = vi.fn<(taskId?: string) => void>()
  function Under() {
    const execution = useTopicExecution(exampleScope.botId, exampleScope.conversationId)
    return execution && (
      <ExecutionLinkContext value={{ execution, open: onOpen }}>
        <ExecutionCards message={exampleReply} />
        <ExecutionCards message={{ ...exampleReply, id: exampleScope.botId, tools: [] }} />
      </ExecutionLinkContext>
    )
  }
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  await render(<GallerySettings><RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}><NavigationProvider><Under /></NavigationProvider></RpcContext></GallerySettings>)
  await expect.element(page.getByRole('region', { name: 'Plan' })).toHaveTextContent('0 of 2 steps done')
  // The same plan with its first step done, tied to the reply by `messageId`. The card has to
  // follow the event and go from 0 of 2 to 1 of 2, not keep the state it was made with.
  brain.emit('execution.todo.changed', { ...exampleScope, goal: '', items: [exampleStep(1, 'Read', 'done'), exampleStep(2, 'Write')], source: { runId: exampleScope.botId, messageId: exampleReply.id, toolCallId: 'todo' }, version: 2, updatedAt: null })
  await expect.element(page.getByRole('region', { name: 'Plan' })).toHaveTextContent('1 of 2 steps done')
  await page.getByRole('button', { name: /^Look around/ }).click()
  // The title is left empty because just the id is compared, and the number 1 gives the same id as
  // above.
  expect(onOpen).toHaveBeenCalledExactlyOnceWith(exampleTask(1, '').id)
})
