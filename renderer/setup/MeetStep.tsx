/*
 * Lets the newest Bots offer a first question each and ends the setup in a chat. Pressing an offer
 * sends its text, opens that Bot's chat and then calls onDone; the button below does the same for
 * the main Bot without sending anything. Both go through one useAction, so a single busy state
 * blocks every button and a single error is shown.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspace } from '../base/workspace.ts'
import { useAction } from '../common/useAction.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import styles from './MeetStep.module.css'
import { SetupStep } from './SetupStep.tsx'

/** So many Bots introduce themselves. */
const SHOWN = 4

/** Each Bot offers a first question: one press, and its answer is on the way. */
export function MeetStep({ onBack, onDone }: { onBack: () => void; onDone: () => Promise<void> }) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const bots = useWorkspace((workspace) => workspace.bots)
  const { busy, error, run } = useAction()
  /** By Bot: asked again after a failure, nobody gets the same question twice. */
  const [messageIds] = useState(() => new Map<string, string>())
  const main = bots.find(({ isMain }) => isMain)
  // Sorted oldest first on a copy, as the array belongs to the workspace. The list below takes the
  // last four: of six offers, the third to the sixth.
  const offers = bots.toSorted((one, other) => one.createdAt.localeCompare(other.createdAt)).flatMap((bot) => {
    // Only the first quick prompt counts. Without one the main Bot falls back to the planning
    // suggestion, and other Bots make no offer.
    const [text = bot.isMain ? t('suggestion.plan') : undefined] = bot.quickPrompts ?? []
    return text ? { bot, text } : []
  })

  const begin = (bot: Bot | undefined, text?: string) =>
    run(async () => {
      if (bot && text) {
        // Stored before the call, so that pressing again after a failure sends the same id.
        const clientMessageId = messageIds.get(bot.id) ?? crypto.randomUUID()
        messageIds.set(bot.id, clientMessageId)
        await requirePeer(peer).call('chat.send', { botId: bot.id, clientMessageId, text })
      }
      // Reached only once the message is sent. If onDone then fails, the step stays and another
      // press repeats the message under its old id.
      if (bot) navigate({ name: 'chat', botId: bot.id })
      await onDone()
    })
  return (
    <SetupStep title={t('welcome.meet.title')} subtitle={t('welcome.meet.subtitle')} onBack={onBack}>
      <ul className={styles['offers']}>
        {offers.slice(-SHOWN).map(({ bot, text }) => (
          <li key={bot.id}>
            <button type="button" disabled={busy} onClick={() => void begin(bot, text)}>
              <BotAvatar bot={bot} size={40} label="" />
              <span>
                <small>{bot.name}</small>
                {text}
              </span>
            </button>
          </li>
        ))}
      </ul>
      {error && <p role="alert" className={styles['problem']}>{t(error)}</p>}
      <div>
        <Button variant="secondary" loading={busy} onClick={() => void begin(main)}>{t('welcome.vesk.chat')}</Button>
      </div>
    </SetupStep>
  )
}
