/*
 * Finds the open group in the workspace, decides which of its topics or drafts to show and hands
 * that to `GroupChat`. The chat's key comes from the target, so keeping a target stable keeps the
 * chat mounted. A draft that begins reports its conversation through `begin`, which lets the same
 * draft id stand for that conversation later.
 */
import { useCallback, useMemo, useState } from 'react'

import type { Group } from '#contract/groups/group.ts'

import type { ChatView } from '../base/navigation.ts'
import { useWorkspace } from '../base/workspace.ts'
import styles from '../chat/ChatScreen.module.css'
import { useT } from '../kit/texts.ts'
import { useReadWhileShown } from '../sidebar/useReadWhileShown.ts'
import { GroupChat } from './GroupChat.tsx'
import { type GroupTarget, groupTargetKey } from './session/groupSession.ts'

export interface GroupScreenProps {
  groupId: string
  view: ChatView
}

/** The group that is open. */
export function GroupScreen({ groupId, view }: GroupScreenProps) {
  const t = useT()
  const group = useWorkspace(({ groups }) => groups.find(({ id }) => id === groupId))
  const members = useMembers(group)
  const isLoading = useWorkspace(({ loading }) => loading)
  useReadWhileShown(useWorkspace(({ entries }) => entries.find(({ conversationKey }) => conversationKey === `group:${groupId}`)))
  // While the workspace is loading, a missing group leaves the screen blank; only afterwards does
  // it count as deleted.
  if (!group) {
    return <main className={styles['screen']}>{!isLoading && <div className={styles['greeting']}><p role="status">{t('group.deleted')}</p></div>}</main>
  }
  return <ShownTopic group={group} members={members} view={view} />
}

function ShownTopic({ group, members, view }: { group: Group; members: ReturnType<typeof useMembers>; view: ChatView }) {
  const { target, begin } = useTarget(group, view)
  return <GroupChat key={groupTargetKey(target)} group={group} members={members} target={target} onBegun={begin} />
}

/** In the group's order. */
function useMembers({ members }: Pick<Group, 'members'> = { members: [] }) {
  const bots = useWorkspace((workspace) => workspace.bots)
  // A member whose bot is not in the workspace is dropped, as `flatMap` flattens the empty array.
  return useMemo(() => members.flatMap(({ botId }) => bots.find(({ id }) => id === botId) ?? []), [members, bots])
}

/** Which topic is shown. One that began as a draft goes on where it began, and whoever was led into an archived one stays there. */
function useTarget(group: Group, view: ChatView): { target: GroupTarget; begin: (conversationId: string) => void } {
  const { id: groupId, conversationId } = group
  const [spareId] = useState(() => crypto.randomUUID())
  const [begun, setBegun] = useState<{ conversationId: string; draftId: string }>()
  const [led, setLed] = useState<string>()
  const isLed = view.focus !== undefined || view.approvalFocus !== undefined || view.threadId !== undefined
  // Set during render; the comparison ends it after one extra pass. It remembers the topic after
  // the focus has left the view.
  if (isLed && led !== conversationId) setLed(conversationId)

  const topicId = view.topicId ?? conversationId
  const isPutAway = topicId === conversationId && Boolean(group.topicArchivedAt) && view.topicId === undefined && !isLed && led !== conversationId
  // Say topic A is archived: the spare id S is the draft. It begins B, and once B is the group's
  // current topic, `begun` still maps it to S, so the key does not change.
  const draftId = view.draftId ?? (isPutAway ? spareId : begun?.conversationId === topicId ? begun.draftId : undefined)
  const begin = useCallback((id: string) => draftId !== undefined && setBegun({ conversationId: id, draftId }), [draftId])
  return { target: draftId === undefined ? { groupId, topicId } : { groupId, draftId }, begin }
}
