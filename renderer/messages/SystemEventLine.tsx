/*
 * Draws an event of the topic as a note instead of a bubble. After a restart it tells how many
 * background commands were stopped; otherwise it lists finished commands, with the message's
 * content folded inside as preformatted text that the keyboard can reach.
 */
import type { Message } from '#contract/chat/message.ts'
import type { SystemEvent } from '#contract/chat/systemEvent.ts'

import { FinishedCommands } from '../execution/commands/FinishedCommands.tsx'
import { Disclosure } from '../kit/Disclosure.tsx'
import { useT } from '../kit/texts.ts'
import styles from './SystemEventLine.module.css'

/** Something happened in the topic, which its Bot was told of. */
export function SystemEventLine({ message: { id, content, conversationId }, event }: { message: Message; event: SystemEvent }) {
  // With 3 stopped and 1 unverified the longer restart notice is chosen and gets both numbers;
  // with 0 unverified, the plain one.
  const t = useT()
  return (
    <div role="note" data-message-id={id} aria-label={t('background.systemEvent')} className={styles['event']}>
      {event.trigger === 'background_restart' ? (
        <p>{t(event.unverified > 0 ? 'background.restartNoticeUnverified' : 'background.restartNotice', { count: event.stopped, unverified: event.unverified })}</p>
      ) : (
        <FinishedCommands botId={event.backgroundBotId} conversationId={conversationId} ids={event.backgroundCommandIds}>
          <Disclosure title={t('background.finishedNotice', { count: event.backgroundCommandIds.length })}>
            <pre tabIndex={0}>{content}</pre>
          </Disclosure>
        </FinishedCommands>
      )}
    </div>
  )
}
