import type { Message } from '#contract/chat/message.ts'

import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import { type Readable, useStore } from '../../base/stores/store.ts'
import { useT } from '../../kit/texts.ts'
import styles from './RunStatusNotice.module.css'
import { type RunStatus, runStatuses } from './runStatuses.ts'

export interface RunStatusNoticeProps {
  conversation: Readable<{ messages: readonly Message[] }>
}

/** Why the reply that is being written doesn't go on at the moment. */
export function RunStatusNotice({ conversation }: RunStatusNoticeProps) {
  const { peer } = useRpc()
  return peer && <HeldRuns peer={peer} conversation={conversation} />
}

function HeldRuns({ peer, conversation }: RunStatusNoticeProps & { peer: BrainPeer }) {
  const held = useStore(runStatuses(peer).store, (state) => state.held)
  // Only while something is held is there a reason to follow each piece of a reply.
  return held.map((status) => <HeldRun key={status.runId} status={status} conversation={conversation} />)
}

function HeldRun({ status: { messageId, reconnecting }, conversation }: RunStatusNoticeProps & { status: RunStatus }) {
  const t = useT()
  const isHere = useStore(conversation, ({ messages }) => messages.some(({ id, status }) => id === messageId && status === 'streaming'))
  return isHere && (
    <p role="status" className={styles['notice']}>
      <span aria-hidden />
      {reconnecting ? t('chat.reconnecting', { ...reconnecting }) : t('chat.compacting')}
    </p>
  )
}
