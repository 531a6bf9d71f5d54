import type { Approval } from '#contract/approvals/approval.ts'

import { ApprovalCard } from '../../approvals/ApprovalCard.tsx'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { useMessageScene } from '../../messages/scene.ts'
import { useSpeaker } from '../../messages/useSpeaker.ts'
import styles from './MemberRequest.module.css'

/** What a member of a group asks the person for, wherever in the group it works; once answered, a line about how it ended. */
export function MemberRequest({ request }: { request: Approval }) {
  const { bot, name } = useSpeaker(request)
  const { name: groupName, live } = useMessageScene()
  const isPending = request.status === 'pending'
  return (
    <div className={styles['request']} data-settled={!isPending || undefined}>
      <BotAvatar bot={bot} unknown size={isPending ? 28 : 20} label="" state={isPending ? 'waiting' : 'idle'} />
      {!isPending && <span className={styles['name']}>{name}</span>}
      <ApprovalCard approval={request} refresh={async () => live?.refresh()} context={{ botName: name, groupName }} />
    </div>
  )
}
