import { type KeyboardEvent, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../base/navigation.ts'
import { useAction } from '../common/useAction.ts'
import { BotAvatar, botAvatarLook } from '../kit/Avatar.tsx'
import { CloseButton } from '../kit/CloseButton.tsx'
import { accentTone } from '../kit/pageTone.ts'
import { Tabs } from '../kit/Tabs.tsx'
import { useT } from '../kit/texts.ts'
import { useFocusInside } from '../sidePane/useFocusInside.ts'
import { Topics } from '../sidebar/topics/Topics.tsx'
import { AvatarPicker } from './AvatarPicker.tsx'
import styles from './BotPanel.module.css'
import { BotDetails } from './BotDetails.tsx'
import { BotMenu } from './BotMenu.tsx'
import { BotPermissions } from './BotPermissions.tsx'
import { InlineField } from './InlineField.tsx'
import { type SaveBot, useBotEditor } from './useBotEditor.ts'

const tabs = ['details', 'topics', 'permissions'] as const

/** Who a Bot is and what it may do, to be changed beside its conversation. */
export function BotPanel({ bot, conversationId }: { bot: Bot; conversationId?: string | undefined }) {
  const t = useT()
  const { botPanel, openBotPanel, closeBotPanel } = useNavigation()
  const root = useFocusInside()
  const save = useBotEditor(bot)
  const [failure, setFailure] = useState<string>()
  const [picking, setPicking] = useState(false)
  const duplication = useAction()
  const tab = tabs.find((known) => known === botPanel?.tab) ?? 'details'
  /** For choices, which have no place of their own to say what went wrong. */
  const choose: SaveBot = async (patch) => {
    const problem = await save(patch)
    setFailure(problem)
    return problem
  }
  const pressKey = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || event.defaultPrevented) return
    event.preventDefault()
    event.stopPropagation()
    closeBotPanel()
  }
  return (
    <aside
      ref={root}
      id="bot-panel"
      aria-label={t('workspace.profile', { name: bot.name })}
      className={styles['panel']}
      style={accentTone(botAvatarLook(bot).color)}
      onKeyDown={pressKey}
    >
      <div className={styles['top']}>
        <BotMenu bot={bot} action={duplication} />
        <CloseButton label={t('panel.close')} onClick={closeBotPanel} />
      </div>
      <header className={styles['who']}>
        <button type="button" aria-label={t('panel.editAvatar')} title={t('panel.editAvatar')} aria-expanded={picking} onClick={() => setPicking(!picking)}>
          <BotAvatar bot={bot} size={72} label="" />
        </button>
        {picking && <AvatarPicker bot={bot} save={choose} />}
        <InlineField
          hideLabel
          required
          label={t('workspace.name')}
          value={bot.name}
          maxLength={200}
          className={styles['name']}
          save={(name) => save({ name })}
        />
        <InlineField
          hideLabel
          multiline
          label={t('panel.description')}
          placeholder={t('panel.addDescription')}
          value={bot.description ?? ''}
          maxLength={4000}
          className={styles['description']}
          save={(description) => save({ description })}
        />
      </header>
      <Tabs
        label={t('workspace.profile', { name: bot.name })}
        tabs={tabs.map((value) => ({ value, label: t(`panel.${value}`) }))}
        value={tab}
        onValueChange={(next) => openBotPanel(bot.id, next, true)}
        className={styles['tabs']}
      />
      <div role="tabpanel" aria-label={t(`panel.${tab}`)} className={styles['content']}>
        {duplication.error && <p role="alert" className={styles['error']}>{t(duplication.error)}</p>}
        {tab === 'details' && <BotDetails bot={bot} conversationId={conversationId} save={save} choose={choose} failure={failure} />}
        {tab === 'topics' && <Topics botId={bot.id} conversationId={conversationId} />}
        {tab === 'permissions' && <BotPermissions bot={bot} />}
      </div>
    </aside>
  )
}
