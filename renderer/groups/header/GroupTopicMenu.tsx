/*
 * Chooses a title for the topic on the screen and opens the list of the group's topics from it.
 * The title depends on whether the topic exists yet, is an earlier one or is the current one; the
 * list needs only the owner and the id of the open topic.
 */
import { useMemo } from 'react'

import type { Group } from '#contract/groups/group.ts'

import { useNavigation } from '../../base/navigation.ts'
import { displayTopicTitle } from '../../common/displayTopicTitle.ts'
import { topicsOfGroup } from '../../common/topicOwner.ts'
import { useT } from '../../kit/texts.ts'
import { TopicPopover } from '../../sidebar/topics/TopicPopover.tsx'
import { Topics } from '../../sidebar/topics/Topics.tsx'

export interface GroupTopicMenuProps {
  group: Group
  /** None while a new one begins. */
  conversationId: string | undefined
  isHistory: boolean
  /** Nothing was said in it. */
  isEmpty: boolean
}

/** Names a group's topic, and leads to its other ones. */
export function GroupTopicMenu({ group: { id, topicTitle }, conversationId, isHistory, isEmpty }: GroupTopicMenuProps) {
  const t = useT()
  const { view } = useNavigation()
  const linkedTitle = view.name === 'chat' ? view.topicTitle : undefined
  const owner = useMemo(() => topicsOfGroup(id), [id])
  // The order matters: `topicTitle` belongs to the group's current topic, so a new or an earlier
  // one has to be dealt with first. An earlier one takes the title that the navigation brought
  // along, if there is one.
  const title =
    conversationId === undefined ? t('workspace.newTopic')
    : isHistory ? (linkedTitle ?? t('group.topics'))
    : topicTitle ? displayTopicTitle(topicTitle, t('messages.forwardedTitle')) : t(isEmpty ? 'workspace.newTopic' : 'workspace.untitled')
  return (
    <TopicPopover title={title}>
      <Topics owner={owner} conversationId={conversationId} />
    </TopicPopover>
  )
}
