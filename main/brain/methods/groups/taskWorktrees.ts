/*
 * Hands requests to integrate or remove a task's worktree to the worktree service, with group and
 * task ids split from the rest.
 */
import { services as worktreesOf } from '../../services/worktrees/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'groups.tasks.worktree.integrate': ({ groupId, taskId, ...request }) => worktreesOf(brain).integrateTask(groupId, taskId, request),
  'groups.tasks.worktree.remove': ({ groupId, taskId, ...request }) => worktreesOf(brain).removeTask(groupId, taskId, request),
}))
