import { useEffect, useState } from 'react'

import type { Topic } from '#contract/topics/methods.ts'

import { useNavigation } from '../../base/navigation.ts'
import { useRpc } from '../../base/rpc.ts'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './Topics.module.css'

export interface TopicsProps {
  botId: string
  /** The topic that is open; none while a new one begins. */
  conversationId?: string | undefined
}

/** The topics of a Bot, the latest first. */
export function Topics({ botId, conversationId }: TopicsProps) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const [topics, setTopics] = useState<readonly Topic[]>([])
  useEffect(() => {
    const reading = new AbortController()
    peer?.call('topics.list', { botId, limit: 50 }, { signal: reading.signal }).then(setTopics, () => {})
    return () => reading.abort()
  }, [peer, botId])

  const open = (topicId: string): void => {
    navigate({ name: 'chat', botId, topicId })
    peer?.call('topics.switch', { botId, topicId }).catch(() => {})
  }
  return topics.map(({ id, title }) => (
    <button key={id} type="button" aria-current={id === conversationId} className={styles['topic']} onClick={() => open(id)}>
      <span>{title || t('workspace.untitled')}</span>
      {id === conversationId && <Icon name="check" size={16} />}
    </button>
  ))
}
