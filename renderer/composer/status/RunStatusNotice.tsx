import type { Message } from '#contract/chat/message.ts'

import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import { type Readable, useStore } from '../../base/stores/store.ts'
import { useT } from '../../kit/texts.ts'
import styles from './RunStatusNotice.module.css'
import { runStatuses } from './runStatuses.ts'

export interface RunStatusNoticeProps {
  conversation: Readable<{ messages: readonly Message[] }>
}

/** Why the reply that is being written doesn't go on at the moment. */
export function RunStatusNotice({ conversation }: RunStatusNoticeProps) {
  const { peer } = useRpc()
  return peer && <Held peer={peer} conversation={conversation} />
}

function Held({ peer, conversation }: RunStatusNoticeProps & { peer: BrainPeer }) {
  const t = useT()
  const streaming = useStore(conversation, ({ messages }) => messages.filter(({ status }) => status === 'streaming').map(({ id }) => id))
  const held = useStore(runStatuses(peer).store, (state) => state.held)
  return held
    .filter(({ messageId }) => messageId !== undefined && streaming.includes(messageId))
    .map(({ runId, reconnecting }) => (
      <p key={runId} role="status" className={styles['notice']}>
        <span aria-hidden />
        {reconnecting ? t('chat.reconnecting', { ...reconnecting }) : t('chat.compacting')}
      </p>
    ))
}
