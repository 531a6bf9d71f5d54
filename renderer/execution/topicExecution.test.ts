/*
 * Checks how a TopicExecution merges readings, events and changes, using the example peer and
 * brain. The `follow` helper starts a reading and hands back `read`, which waits for its end, so a
 * test can emit events in between. The last test leaves the helper out, because it needs the peer
 * itself to dispose of it.
 */
import { expect, test, vi } from 'vitest'

import { exampleCommand, exampleExecution, exampleScope, exampleStep, exampleTask, type ExampleWork } from './exampleExecution.ts'
import { TopicExecution } from './topicExecution.ts'

async function follow(work: ExampleWork) {
  const { peer, brain } = exampleExecution(work)
  const execution = new TopicExecution(exampleScope)
  execution.follow(peer)
  return { brain, execution, read: () => vi.waitFor(() => expect(execution.getSnapshot().loading).toBe(false)) }
}

test('what is told while the work is being read is newer than what is read', async () => {
  const [kept, gone] = [exampleTask(1, 'Kept'), exampleTask(2, 'Put away')]
  const command = exampleCommand(1, 'npm run dev')
  const { brain, execution, read } = await follow({ tasks: [gone, kept], commands: [command] })
  // Emitted before `read` is awaited, so the answers still to come name an older state of both
  // tasks and of the command.
  brain.emit('execution.task.changed', { ...gone, version: 2, archivedAt: gone.createdAt })
  brain.emit('execution.task.changed', { ...kept, version: 2, status: 'done' })
  brain.emit('backgroundCommands.changed', { ...command, status: 'exited', exitCode: 0 })
  // Belongs to another conversation, so it must not turn up among the tasks.
  brain.emit('execution.task.changed', { ...exampleTask(3, 'Elsewhere'), conversationId: crypto.randomUUID() })
  await read()
  expect(execution.getSnapshot()).toMatchObject({ tasks: [{ id: kept.id, status: 'done' }], commands: [{ status: 'exited' }] })
})

test('steps ticked one right after the other are all kept, and a refused one says so until the next is taken', async () => {
  const { brain, execution, read } = await follow({ steps: [exampleStep(1, 'One'), exampleStep(2, 'Two')] })
  await read()
  // Started together on purpose: the second change has to name the plan version that the first one
  // produced.
  await Promise.all([execution.changeStep('step-1', 'done'), execution.changeStep('step-2', 'cancelled')])
  const { plan } = execution.getSnapshot()
  expect(plan?.items.map(({ status }) => status)).toEqual(['done', 'cancelled'])
  // Puts the shown plan at version 9, which the brain did not hand out itself, so the next change
  // is refused and version 9 stays.
  if (plan) brain.emit('execution.todo.changed', { ...plan, version: 9 })
  await execution.changeStep('step-1', 'pending')
  expect(execution.getSnapshot()).toMatchObject({ error: 'change', plan: { version: 9, items: [{ status: 'done' }, {}] } })
})

test('a brain that went away while it was asked is no failure', async () => {
  const { peer } = exampleExecution({})
  const execution = new TopicExecution(exampleScope)
  execution.follow(peer)
  peer.dispose()
  await execution.read()
  expect(execution.getSnapshot()).toMatchObject({ loading: true, error: undefined })
})
