/*
 * Draws a conversation from a snapshot alone, without a connection or live data. It borrows the
 * style modules of the live chat, so that header, messages and composer take the same places in
 * both. With messages it shows a list in which the person's own become bubbles and the others go
 * through CachedReply; without any it shows an empty greeting. The controls of the composer are
 * disabled, as nothing here could take input.
 */
import type { Language } from '#contract/text/language.ts'

import type { SnapshotConversation } from '../../base/startup/display.ts'
import type { StartupTranslator } from '../../base/startup/labels.ts'
import header from '../../chat/ChatHeader.module.css'
import screen from '../../chat/ChatScreen.module.css'
import area from '../../chat/ComposerArea.module.css'
import { StarterCards } from '../../chat/StarterCards.tsx'
import { MessageTime } from '../../chat/timeline/MessageTime.tsx'
import timeline from '../../chat/timeline/Timeline.module.css'
import { userBubbleStyle } from '../../chat/userBubble.ts'
import { useToday } from '../../common/useToday.ts'
import attachments from '../../composer/attachments/attachments.module.css'
import composer from '../../composer/Composer.module.css'
import { IconButton } from '../../kit/Button.tsx'
import { CachedAvatar, CachedGroupAvatar } from '../../kit/CachedAvatar.tsx'
import { classes } from '../../kit/classes.ts'
import { Icon } from '../../kit/Icon.tsx'
import list from '../../kit/VirtualList.module.css'
import message from '../../messages/ChatMessage.module.css'
import { CachedReply } from './CachedReply.tsx'

/**
 * Without a conversation the frame is still drawn, with a default name, the empty greeting and the
 * composer.
 */
export interface CachedChatProps {
  conversation?: SnapshotConversation | undefined
  language: Language
  t: StartupTranslator
}

/**
 * Texts of one to four non-breaking spaces, so count 3 gives three of them. Ordinary spaces would
 * collapse and leave the cards without a line of text to give them height, and the differing
 * lengths keep the four texts distinct.
 */
const EMPTY_CARDS = [1, 2, 3, 4].map((count) => '\u00a0'.repeat(count))

/** The conversation as it was, in the live screen's own styles. */
export function CachedChat({ conversation, language, t }: CachedChatProps) {
  // The defaults cover a missing conversation as well as missing fields. Complete says that the
  // messages reach back to the very beginning: only then does the first one get the line about no
  // more history and count as firstTopicMessage. If it is false, the first message is merely the
  // oldest one in the snapshot.
  const { name = 'Vesk Bot', messages = [], complete = false, groupId, avatar, members, memberCount } = conversation ?? {}
  // Read once and handed to each MessageTime, so all times in the list are measured against the
  // same day.
  const today = useToday()
  // The mere presence of a groupId decides, whatever the members are. It selects the group avatar
  // in the header and the 'group' style of the bubbles; otherwise the single avatar and 'dm' are
  // used.
  const isGroup = groupId !== undefined
  // Serves as the visible hint and as the accessible name of the textarea, so both carry the
  // conversation's name.
  const placeholder = t('chat.placeholder', { name })
  return (
    <main className={screen['screen']}>
      <header className={header['header']}>
        {isGroup ? (
          <CachedGroupAvatar members={members} memberCount={memberCount} size={36} />
        ) : (
          <CachedAvatar look={avatar} size={36} label="" />
        )}
        <div className={header['about']}>
          <h1 title={name}><span className={header['name']}>{name}</span></h1>
          <div className={header['details']} />
        </div>
      </header>
      {messages.length > 0 ? (
        <div className={timeline['frame']}>
          <div className={list['scroller']} data-follows-end>
            <div
              role="group"
              className={classes(list['list'], timeline['list'])}
              style={userBubbleStyle(avatar?.color, isGroup ? 'group' : 'dm')}
              aria-label={name}
            >
              {messages.map(({ id, role, text, at, sender }, index) => (
                <div key={id} className={timeline['row']}>
                  {complete && index === 0 && <div className={timeline['beginning']}>{t('chat.noMoreHistory')}</div>}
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
                    <div className={message['own']}><div className={message['bubble']}>{text}</div></div>
                  ) : (
                    <CachedReply text={text} sender={sender} look={avatar} name={name} />
                  )}
                </div>
              ))}
            </div>
          </div>
        </div>
      ) : (
        // The greeting's texts come with the application, into the room that is kept for them.
        <div className={screen['greeting']}>
          <CachedAvatar look={avatar} size={72} label="" />
          <h1>&nbsp;</h1>
          <p>&nbsp;</p>
          <StarterCards items={EMPTY_CARDS} disabled onPick={() => {}} />
        </div>
      )}
      <footer className={area['area']}>
        <div className={composer['box']}>
          <div className={composer['line']}>
            <span className={attachments['add']}><IconButton variant="ghost" label={t('attachments.menu')} disabled><Icon name="plus" /></IconButton></span>
            <textarea className={composer['input']} rows={1} disabled aria-label={placeholder} placeholder={placeholder} />
            <IconButton variant="circle" label={t('chat.send')} disabled>
              <Icon name="send" strokeWidth={2.2} />
            </IconButton>
          </div>
        </div>
        <div className={composer['below']}><p className={composer['hint']}>{t('chat.inputHint')}</p></div>
      </footer>
    </main>
  )
}
