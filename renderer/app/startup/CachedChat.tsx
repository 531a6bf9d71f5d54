import { Fragment } from 'react'

import type { Language } from '#contract/text/language.ts'

import type { SnapshotConversation } from '../../base/startup/display.ts'
import type { StartupTranslator } from '../../base/startup/labels.ts'
import screen from '../../chat/ChatScreen.module.css'
import composer from '../../chat/Composer.module.css'
import list from '../../chat/MessageList.module.css'
import { MessageTime } from '../../chat/MessageTime.tsx'
import { userBubbleStyle } from '../../chat/userBubble.ts'
import { useToday } from '../../chat/useToday.ts'
import { IconButton } from '../../kit/Button.tsx'
import { CachedAvatar, CachedGroupAvatar } from '../../kit/CachedAvatar.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { CachedReply } from './CachedReply.tsx'

export interface CachedChatProps {
  conversation?: SnapshotConversation | undefined
  language: Language
  t: StartupTranslator
}

/** The conversation as it was, in the live screen's own styles. */
export function CachedChat({ conversation, language, t }: CachedChatProps) {
  const { name = 'Vesk Bot', messages = [], complete = false, groupId, avatar, members, memberCount } = conversation ?? {}
  const today = useToday()
  const isGroup = groupId !== undefined
  const placeholder = t('chat.placeholder', { name })
  return (
    <main className={screen['screen']}>
      {messages.length > 0 ? (
        <>
          <header className={screen['header']}>
            {isGroup ? (
              <CachedGroupAvatar members={members} memberCount={memberCount} size={28} />
            ) : (
              <CachedAvatar look={avatar} size={28} label="" />
            )}
            <h1 title={name}>{name}</h1>
          </header>
          <div className={list['scroller']}>
            <ol className={list['list']} style={userBubbleStyle(avatar?.color, isGroup ? 'group' : 'dm')} aria-label={name}>
              {complete && <li className={list['time']}>{t('chat.noMoreHistory')}</li>}
              {messages.map(({ id, role, text, at, sender }, index) => (
                <Fragment key={id}>
                  {at && (
                    <MessageTime
                      at={at}
                      previousAt={messages[index - 1]?.at}
                      firstTopicMessage={complete && index === 0}
                      today={today}
                      language={language}
                      t={t}
                    />
                  )}
                  {role === 'user' ? (
                    <li className={list['own']} aria-label={t('chat.you')}>{text}</li>
                  ) : (
                    <CachedReply text={text} sender={sender} look={avatar} name={name} />
                  )}
                </Fragment>
              ))}
            </ol>
          </div>
        </>
      ) : (
        // The greeting's texts come with the application, into the room that is kept for them.
        <div className={screen['greeting']}>
          <CachedAvatar look={avatar} size={72} label="" />
          <h1>&nbsp;</h1>
          <p>&nbsp;</p>
        </div>
      )}
      <footer className={composer['footer']}>
        <div className={composer['box']}>
          <textarea className={composer['input']} rows={1} disabled aria-label={placeholder} placeholder={placeholder} />
          <IconButton variant="circle" label={t('chat.send')} disabled>
            <Icon name="send" strokeWidth={2.2} />
          </IconButton>
        </div>
        <p className={composer['hint']}>{t('chat.inputHint')}</p>
      </footer>
    </main>
  )
}
