/*
 * Checks, against a test store, what is kept so that a run can be resumed, and what is read back
 * from it. `queue` makes the runs, and `runRecovery.record` must add a run's row before `place`
 * can change it. Where the repository has no method that leads to a state, the tests write it with
 * SQL of their own.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore } from '../testStore.ts'
import type { RunWorkflow } from './runRecoveryRepo.ts'
import type { NewRun } from './runsRepo.ts'

let store: Store
let scope: { botId: string; conversationId: string }
beforeEach((test) => {
  store = createTestStore(test)
  const botId = createBot(store).id
  scope = { botId, conversationId: store.topics.create({ botId }).id }
})

const workflow: RunWorkflow = { skillId: 'weekly', version: 2, params: [{ name: 'week', value: '7' }], inputs: [], budget: { costUsd: 3 } }
const queue = (fields: Partial<NewRun> = {}): string => createRun(store, { ...scope, ...fields }).id

test('a resumed run finds its root, its workflow and the folders of its start', () => {
  const [root, resumed] = [queue(), queue()]
  store.runRecovery.record(root, { workflow })
  store.runRecovery.place(root, { folder: '/out/7', previous: { folder: '/out/6', files: ['a.md'] } })
  // Without `previous`, the one stored before is kept: `/out/6` survives while the folder moves
  // from `/out/7` to `/out/8`.
  store.runRecovery.place(root, { folder: '/out/8' })
  expect(store.runRecovery.get(root)).toEqual({
    runId: root, rootRunId: null, resumedFrom: null, workflow: { ...workflow, folder: '/out/8', previous: { folder: '/out/6', files: ['a.md'] } },
  })
  store.runRecovery.record(resumed, { rootRunId: root, resumedFrom: root })
  // This run was recorded without a workflow, so `place` returns before it writes and the workflow
  // stays null.
  store.runRecovery.place(resumed, { folder: '/out/9' })
  expect(store.runRecovery.get(resumed)?.workflow).toBeNull()
  expect([root, resumed, queue()].map((id) => store.runRecovery.root(id))).toEqual([undefined, root, undefined])

  expect(() => store.runRecovery.place(root, { folder: '' })).toThrow()
  expect(() => store.runRecovery.record(resumed, {})).toThrow('UNIQUE')
  expect(store.runRecovery.get(root)?.workflow?.folder).toBe('/out/8')
})

test('a restart offers the same queued workflows again that it left queued, also one that can\'t be read', () => {
  const [kept, unreadable, resumed, automatic] = [queue(), queue(), queue(), queue({ automatic: true })]
  store.runRecovery.record(kept, { workflow })
  store.runRecovery.record(unreadable, { workflow })
  // The schema is strict, so one extra key makes the whole workflow unreadable. The column is
  // still filled, though, and that is all that keeps the run queued.
  store.database.run("UPDATE run_recovery SET workflow_json = json_set(workflow_json, '$.later', 1) WHERE run_id = ?", unreadable)
  store.runRecovery.record(resumed, { workflow, resumedFrom: kept })
  store.runRecovery.record(automatic, { workflow })
  queue()
  store.runs.recover()
  const found = store.runRecovery.queuedWorkflows().map(({ run, workflow: stored }) => [run.id, run.status, stored])
  expect(found).toEqual([[kept, 'queued', workflow], [unreadable, 'queued', null]])
  expect(store.runRecovery.queuedWorkflows(0)).toHaveLength(1)
})

test('a workflow\'s cost is that of its last finished runs, each with what resumed it, when all of it had a price', () => {
  interface Facts {
    status?: 'done' | 'error'
    rootRunId?: string
    unpriced?: number
    version?: number
  }
  const run = (cost: number | undefined, { status = 'done', rootRunId, unpriced = 0, version = 2 }: Facts = {}): string => {
    const id = queue()
    store.runRecovery.record(id, { rootRunId, workflow: { ...workflow, version } })
    store.runs.finish(id, status, null)
    const snapshot = JSON.stringify({ knownCostUsd: cost, requests: 2, unknownCostRequests: unpriced })
    if (cost !== undefined) store.database.run("INSERT INTO execution_budgets VALUES (?, ?, '')", id, snapshot)
    return id
  }
  const root = run(1.5)
  run(2)
  // Has no budget row of its own; through its root it is counted with the 1.5 of `root`.
  run(undefined, { rootRunId: root })
  run(4, { status: 'error' })
  run(5, { unpriced: 1 })
  run(6, { version: 1 })
  run(0)
  const costs = (where: { groupId?: string }, limit?: number) =>
    store.runRecovery.workflowCosts('weekly', 2, { botId: scope.botId, ...where }, limit)
  // The 1.5 comes before the 2 because the run that resumed `root` is newer than the one that cost
  // 2. The runs with an error, an unpriced request, version 1 or a cost of 0 fall out. A limit of
  // 0 is raised to 1.
  expect([costs({}), costs({}, 0), costs({ groupId: crypto.randomUUID() })]).toEqual([[1.5, 2], [1.5], []])
})
