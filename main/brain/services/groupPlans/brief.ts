/*
 * Puts together what people see of one plan step, from the handoff of its task, the workflow that
 * the handoff names and the file changes recorded for the task's runs. `briefOf` gathers it all
 * and leaves the details to helpers: `shown` for a step in short, `stateOf` for an acceptance
 * check and `openTarget` for the place where a file can be opened. It only reads from the store.
 */
import { basename, join, relative, sep } from 'node:path'

import type { GroupTaskBrief } from '#contract/groups/brief.ts'
import { GroupRelativePathSchema } from '#contract/groups/fileMethods.ts'
import type { GroupTask } from '#contract/groups/task.ts'
import { isInside } from '#platform/base/isInside.ts'
import type { Handoff } from '#store/groups/groupHandoffsRepo.ts'
import type { GroupWorkflow } from '#store/plans/groupWorkflowsRepo.ts'

import type { Brain } from '../../brain.ts'
import { groupFolders } from '../workplace/selectedFolders.ts'
import { definitionOf, stepOf } from './steps.ts'

type Acceptance = GroupTaskBrief['acceptance'][number]

/** What a member is told of its step, for people; nothing for a task that is no step of a plan. */
export function briefOf(brain: Brain, { id: taskId, groupId }: GroupTask): GroupTaskBrief | null {
  const { store } = brain
  const handoff = store.groupHandoffs.get(taskId)
  const place = handoff?.spec.workflowStep
  const workflow = place && store.groupWorkflows.get(place.workflowRunId)
  if (!handoff || !workflow) return null
  const { stepId } = place
  const { task, dependsOn, deliverables, acceptance, inputs = [] } = definitionOf(workflow, stepId)
  const ids = workflow.steps.map((step) => step.stepId)
  // Steps name only what they depend on, so those that come next are found by searching the others
  // for this one.
  const following = ids.filter((id) => definitionOf(workflow, id).dependsOn.includes(stepId))
  const folder = handoff.spec.deliveryLocation?.workspaceRoot ?? handoff.baseFolder ?? ''
  // Keyed by path as recorded, and looked up below by folder and deliverable path joined. Whether
  // a file counts as delivered rests on these writes, not on the acceptance results.
  const written = new Map(store.runFileChanges.lastWrites(store.runs.taskRunIds(taskId)).map(({ path, at }) => [path, at]))
  return {
    workflowRunId: workflow.id,
    step: shown(workflow, stepId),
    total: workflow.steps.length,
    task: typeof task === 'string' ? task : null,
    skill: typeof task === 'string' ? null : handoff.spec.workflow?.name ?? null,
    previous: dependsOn.map((id) => shown(workflow, id)),
    next: following.map((id) => shown(workflow, id)),
    inputFiles: inputs.flatMap(({ stepId: from, deliverableId }) => {
      // An input whose deliverable isn't in the definition of the step it comes from is left out.
      const file = definitionOf(workflow, from).deliverables.find(({ id }) => id === deliverableId)
      return file ? [{ path: file.path, from: shown(workflow, from) }] : []
    }),
    inputs: workflow.inputs,
    deliverables: deliverables.map(({ id, path, kind }) => {
      const deliveredAt = written.get(join(folder, path)) ?? null
      return { id, path, kind, delivered: deliveredAt !== null, deliveredAt, open: deliveredAt === null ? null : openTarget(brain, groupId, join(folder, path)) }
    }),
    acceptance: acceptance.map(({ id, check, text = null, deliverable }): Acceptance => ({
      id, check, text,
      deliverable: deliverables.find((file) => file.id === deliverable)?.path ?? null,
      by: check === 'manual' ? 'person' : 'program',
      state: stateOf(handoff, id),
    })),
    folder: { path: folder, label: basename(folder) || folder },
    workspace: stepOf(workflow, stepId).workspace === 'shared' || !store.groupMemberWorkspaces.get(taskId) ? 'shared' : 'own',
  }
}

function shown(workflow: GroupWorkflow, stepId: string): GroupTaskBrief['step'] {
  const { ownerBotId, status } = stepOf(workflow, stepId)
  // Counted from 1 to go with `total`: the third of five steps has index 3.
  return { stepId, index: workflow.steps.findIndex((step) => step.stepId === stepId) + 1, title: definitionOf(workflow, stepId).title, ownerBotId, status }
}

/**
 * A check without a result yet is `pending`. A manual one is `waiting` until the person has
 * resolved the result; `userResolved` belongs to the whole result, so it turns all its manual
 * items to `pass` at once.
 */
function stateOf({ result }: Handoff, id: string): Acceptance['state'] {
  const item = result?.items.find((known) => known.id === id)
  if (!item) return 'pending'
  return item.status === 'manual' ? (result?.userResolved ? 'pass' : 'waiting') : item.status
}

/** Where the group's files show it, if they do. */
function openTarget(brain: Brain, groupId: string, file: string): GroupTaskBrief['deliverables'][number]['open'] {
  const group = brain.store.groups.get(groupId)
  const folder = group && groupFolders(brain, group).find(({ path }) => isInside(path, file))
  // The path is given with `/` on every system: `/g/docs/a.md` in the folder `/g` becomes
  // `docs/a.md`. One that the schema refuses gives no `data`, and so ends as null, just like a
  // file outside the group's folders.
  const path = folder && GroupRelativePathSchema.safeParse(relative(folder.path, file).split(sep).join('/')).data
  return folder && path ? { folderId: folder.id, path } : null
}
