/*
 * Lets an editor list groups, open and bind topics in them, send a message and follow or cancel
 * the work it started. A send returns a receipt, which snapshot and cancel take back to find the
 * turn through editorTurn. Topics are bound to folders by device and inode as well as by path,
 * both when they are created and when they are rebound. Changes to topics are announced to the
 * group last, after the store has them.
 */
import { stat } from 'node:fs/promises'

import type { AcpGroupRunReceipt } from '#contract/groups/acpRun.ts'
import type { Group } from '#contract/groups/group.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import type { TopicFolders } from '#store/groups/groupTopicsRepo.ts'

import { chat as chatOf } from '../../engine/chat.ts'
import { runs as runsOf } from '../../engine/runs.ts'
import { announceGroup } from '../../services/groups/announceGroup.ts'
import { editorTurn } from '../../services/groups/editorTurn.ts'
import { services as groupsOf } from '../../services/groups/index.ts'
import { knownGroup } from '../../services/groups/knownGroup.ts'
import { archiveTopic, groupTopic, isTopicBusy } from '../../services/groups/topicChanges.ts'
import { services as permissionsOf } from '../../services/permissions/index.ts'
import { targetRoots } from '../../services/workplace/target.ts'
import { groupWork as words } from '../../words/groupWork.ts'
import { defineMethods } from '../handlers.ts'

const MAX_GROUPS = 200

/**
 * Members are reduced to their Bot ids, and a missing archivedAt becomes null.
 */
const metadataOf = ({ id, name, coordinatorBotId, members, archivedAt = null }: Group) =>
  ({ id, name, coordinatorBotId, memberBotIds: members.map(({ botId }) => botId), archivedAt })

/** What editors ask of groups. */
export const methods = defineMethods((brain) => {
  const { store } = brain
  /** Which folders these are, and not only where they lie. */
  const bind = async (topicId: string, { folders }: TopicFolders): Promise<void> => {
    const roots = await Promise.all(folders.map(async ({ id, path }) => {
      // Read as bigint because inode numbers can exceed what a plain number holds exactly. One
      // missing folder refuses the whole call.
      const { dev, ino } = await stat(path, { bigint: true }).catch(() => refuse('workplace_folder_missing'))
      return { id, path, device: `${dev}`, inode: `${ino}` }
    }))
    // Reached only once every folder was found, so roots are not stored in part.
    store.groupAcp.setRoots(topicId, roots)
  }
  return {
    'groups.acp.list': () => store.groups.list({ limit: MAX_GROUPS }).map(metadataOf),
    'groups.acp.get': ({ groupId }) => metadataOf(knownGroup(brain, groupId)),
    'groups.acp.topics.create': async ({ groupId, selection, yolo = false }) => {
      // Read before the new topic is made, so that it names the conversation the group had until
      // then.
      const { conversationId } = knownGroup(brain, groupId)
      const folders = groupsOf(brain).choices.resolve(groupId, selection)
      const { id: topicId } = store.groupTopics.create(groupId, folders)
      store.groupAcp.setPreviousTopic(topicId, conversationId)
      await bind(topicId, folders)
      // Without yolo the approval is not touched, and not switched off either.
      if (yolo) permissionsOf(brain).setAutoApproval(topicId, true)
      announceGroup(brain, groupId)
      return { topicId }
    },
    'groups.acp.topics.attach': async ({ groupId, topicId, cwd }) => {
      if (groupTopic(brain, groupId, topicId).archivedAt) refuse('topic_archived')
      const [folder, roots] = await Promise.all([realTarget(cwd), targetRoots(brain, { conversationKey: `group:${groupId}`, topicId })])
      // Lying inside one of the roots is enough. Both sides were worked out first, so the folder
      // is compared by its real target.
      return roots.some(({ path }) => isInside(path, folder)) ? { topicId } : refuse('topic_folder_mismatch')
    },
    'groups.acp.topics.rebind': async ({ groupId, topicId, selection }) => {
      // Called for its check alone: the topic has to belong to the group.
      groupTopic(brain, groupId, topicId)
      // Checked before the folders change, so that work under way keeps the ones it started with.
      if (isTopicBusy(brain, topicId)) throw new RpcError(RpcErrorCodes.busy, 'group_topic_busy')
      const folders = groupsOf(brain).choices.resolve(groupId, selection)
      store.groupTopics.setFolders(groupId, topicId, folders)
      await bind(topicId, folders)
      announceGroup(brain, groupId)
      return null
    },
    'groups.acp.topics.archive': ({ groupId, topicId }) => {
      archiveTopic(brain, groupId, topicId)
      announceGroup(brain, groupId)
      return null
    },
    'groups.acp.send': async ({ groupId, topicId, text }): Promise<AcpGroupRunReceipt> => {
      // An archived topic takes no new messages.
      if (groupTopic(brain, groupId, topicId).archivedAt) refuse('group_topic_stale')
      const { runId, assistantMessageId } = await chatOf(brain).send({ groupId, topicId, text })
      const { cycleId } = store.runs.get(runId) ?? {}
      // A run that is gone or has no cycle is refused, as the receipt could not be followed later.
      // The new run is its own budget root and the only run listed.
      return { groupId, topicId, runId, assistantMessageId, cycleId: cycleId ?? refuse('group_topic_stale'), budgetRootRunId: runId, runIds: [runId] }
    },
    'groups.acp.snapshot': (receipt) => editorTurn(brain, receipt),
    'groups.acp.cancel': async (receipt) => {
      const { groupId, runId } = receipt
      // The stop is recorded before the turn is read and its runs are stopped.
      store.groupAcp.stop(runId)
      // Taken before stopping, to know which tasks and runs to end.
      const { activeRunIds, taskIds } = editorTurn(brain, receipt)
      for (const taskId of taskIds) {
        const task = store.groupTasks.get(taskId)
        // Tasks already closed keep their result, and those of another group are left alone.
        if (task?.status === 'open' && task.groupId === groupId) groupsOf(brain).assignments.resolve(task, { status: 'cancelled', summary: words.stoppedInEditor })
      }
      // Runs the engine no longer finds become empty lists, which flatMap drops.
      const working = activeRunIds.flatMap((id) => runsOf(brain).find(id) ?? [])
      // All are told to stop before any is waited for, so they wind down side by side.
      for (const run of working) run.stop()
      await Promise.all(working.map(({ ended }) => ended))
      // Read again after all have ended, so the answer shows the turn as it was left.
      return editorTurn(brain, receipt)
    },
  }
})

/**
 * The return type never lets this stand where a value is expected, as after ?? or in a catch.
 */
function refuse(reason: string): never {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}
