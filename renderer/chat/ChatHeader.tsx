import { Fragment, type ReactNode, useRef } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { BotAvatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './ChatHeader.module.css'

export interface ChatHeaderProps {
  name: string
  /** Whom a direct conversation is with. */
  bot?: Bot | undefined
  state: 'waiting' | 'working' | 'idle'
  /** Opens the panel about the Bot or the group, or closes it. */
  onProfile: () => void
  panelOpen: boolean
  panelId?: string
  /** In place of the Bot's. */
  avatar?: ReactNode
  isDisabled?: boolean
  /** What the conversation is about, where its files lie and the like, each where there is something to say. */
  details: readonly { key: string; content: ReactNode }[]
  /** What can be opened beside the conversation, and what it may do by itself. */
  children?: ReactNode
  onNewTopic: () => void
  canBeginTopic: boolean
}

/** Stands over any conversation. */
export function ChatHeader(props: ChatHeaderProps) {
  const { name, bot, state, onProfile, panelOpen, panelId = 'bot-panel', avatar, isDisabled = !bot } = props
  const t = useT()
  const profile = useRef<HTMLButtonElement>(null)
  return (
    <header className={styles['header']}>
      <button
        type="button"
        tabIndex={-1}
        aria-hidden
        disabled={isDisabled}
        className={styles['avatar']}
        onClick={() => {
          profile.current?.focus({ preventScroll: true })
          onProfile()
        }}
      >
        {avatar ?? <BotAvatar bot={bot} size={36} state={state} label="" />}
      </button>
      <div className={styles['about']}>
        <h1 title={name}>
          <button
            ref={profile}
            type="button"
            aria-label={t('workspace.profile', { name })}
            aria-expanded={panelOpen}
            aria-controls={panelOpen ? panelId : undefined}
            disabled={isDisabled}
            className={styles['name']}
            onClick={onProfile}
          >
            {name}
          </button>
        </h1>
        <div className={styles['details']}>
          {props.details.map(({ key, content }, index) => (
            <Fragment key={key}>
              {index > 0 && <span aria-hidden>·</span>}
              {content}
            </Fragment>
          ))}
        </div>
      </div>
      <div className={styles['actions']}>
        {props.children}
        <Button variant="pill" title={t('workspace.newTopic')} disabled={isDisabled || !props.canBeginTopic} onClick={props.onNewTopic}>
          <Icon name="plus" size={14} />
          <span className={styles['label']}>{t('workspace.newTopic')}</span>
        </Button>
      </div>
    </header>
  )
}
