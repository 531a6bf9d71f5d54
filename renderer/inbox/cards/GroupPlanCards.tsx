/*
 * Shows group plans in the inbox, outside the chat they belong to. For a waiting plan, a link
 * context stands in for the group: text that a nested card wants to write goes to the group's
 * draft, and the chat opens at the plan's message. For a plan that has to be continued, its
 * messages are shown, with the pause line as long as the item isn't over.
 */
import { useCallback, useMemo } from 'react'

import type { Message } from '#contract/chat/message.ts'
import type { GroupPlanInboxItem } from '#contract/inbox/item.ts'

import { useNavigation } from '../../base/navigation.ts'
import { groupDraftKey, useComposerDrafts } from '../../common/composerDrafts.ts'
import { PauseLine } from '../../execution/cards/PauseLine.tsx'
import { type GroupLink, GroupLinkContext } from '../../groups/link.ts'
import { PlanCard } from '../../groups/plans/PlanCard.tsx'
import { PlanMessages } from '../../groups/plans/PlanMessages.tsx'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'

/** A plan that waits for the person; what should be another way is said in the group. */
export function GroupPlanCard({ item: { groupId, conversationId, messageId, card } }: { item: GroupPlanInboxItem }) {
  const t = useT()
  const { navigate } = useNavigation()
  const drafts = useComposerDrafts()
  const open = useCallback(() => navigate({ name: 'chat', groupId, focus: { messageId } }), [navigate, groupId, messageId])
  // Memoized because it is a context value: a new object on each render would render every
  // consumer again.
  const link = useMemo(
    (): GroupLink => ({
      fill(text) {
        // The draft is written before navigating, so the text is already there when the chat
        // opens. The key holds both group and conversation, so it lands in the right one.
        drafts.fill(groupDraftKey(groupId, conversationId), text)
        open()
      },
    }),
    [drafts, groupId, conversationId, open],
  )
  return (
    <GroupLinkContext value={link}>
      <PlanCard inbox messageId={messageId} card={card}>
        <Button variant="secondary" onClick={open}>{t('group.plan.modifyInChat')}</Button>
      </PlanCard>
    </GroupLinkContext>
  )
}

/** How a plan goes on, which only the person can say. */
export function GroupPlanActionCard({ message, isOver }: { message: Message; isOver: boolean }) {
  return (
    <>
      <PlanMessages inbox message={message} />
      {!isOver && <PauseLine message={message} />}
    </>
  )
}
