/*
 * Builds the side panel of one Bot: a header to edit its avatar, name and description, and four
 * tabs below. The open tab and skill come from navigation, not from local state, so other parts
 * can open the panel at a given place. One editor function saves all changes to the Bot, passed
 * down directly or through a wrapper that remembers the last failure.
 */
import { useMemo, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../base/navigation.ts'
import { topicsOfBot } from '../common/topicOwner.ts'
import { useAction } from '../common/useAction.ts'
import { BotAvatar, botAvatarLook } from '../kit/Avatar.tsx'
import { useT } from '../kit/texts.ts'
import { PanelFrame } from '../sidePane/PanelFrame.tsx'
import styles from '../sidePane/PanelFrame.module.css'
import { SkillsSection } from '../skills/SkillsSection.tsx'
import { Topics } from '../sidebar/topics/Topics.tsx'
import { AvatarPicker } from './AvatarPicker.tsx'
import { BotDetails } from './BotDetails.tsx'
import { BotMenu } from './BotMenu.tsx'
import { BotPermissions } from './BotPermissions.tsx'
import { InlineField } from './InlineField.tsx'
import { MemoryPanel } from './MemoryPanel.tsx'
import { type SaveBot, useBotEditor } from './useBotEditor.ts'

/**
 * The order in which the tabs are shown, and also the list of valid ones. Each value needs a text
 * under its panel key.
 */
const tabs = ['details', 'topics', 'memory', 'permissions'] as const

export interface BotPanelProps {
  bot: Bot
  /**
   * Without a topic the details leave out the topic's limits.
   */
  conversationId?: string | undefined
  /** Writes to the Bot in the topic beside the panel; gives whether the message is on its way. */
  send?: (text: string) => Promise<boolean>
}

/** Who a Bot is and what it may do, to be changed beside its conversation. */
export function BotPanel({ bot, conversationId, send }: BotPanelProps) {
  const t = useT()
  const { botPanel, openBotPanel, closeBotPanel } = useNavigation()
  // Gives the problem as a string, or undefined when saved; it is the patch of changed fields that
  // is sent.
  const save = useBotEditor(bot)
  const [failure, setFailure] = useState<string>()
  const [picking, setPicking] = useState(false)
  // Held here and not in the menu, because its error is shown above the tab's content while the
  // menu uses it to disable duplicating.
  const duplication = useAction()
  // A tab that is missing or unknown falls back: 'memory' stays 'memory', while undefined opens
  // 'details'.
  const tab = tabs.find((known) => known === botPanel?.tab) ?? 'details'
  /** For choices, which have no place of their own to say what went wrong. */
  const choose: SaveBot = async (patch) => {
    const problem = await save(patch)
    // Set after each attempt, so a success clears the failure of the one before.
    setFailure(problem)
    // Passed on as well, since the avatar upload must learn whether its picture was saved.
    return problem
  }
  // Keeps the same owner object between renders until the Bot changes.
  const topics = useMemo(() => topicsOfBot(bot.id), [bot.id])
  // The skills are keyed by the skill asked for, so opening another one mounts the section anew
  // instead of keeping the state of the last.
  return (
    <PanelFrame
      id="bot-panel"
      label={t('workspace.profile', { name: bot.name })}
      tone={botAvatarLook(bot).color}
      close={closeBotPanel}
      menu={<BotMenu bot={bot} action={duplication} />}
      tabs={tabs.map((value) => ({ value, label: t(`panel.${value}`) }))}
      tab={tab}
      changeTab={(next) => openBotPanel(bot.id, next, true)}
      header={
        <>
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
        </>
      }
    >
      {duplication.error && <p role="alert" className={styles['error']}>{t(duplication.error)}</p>}
      {tab === 'details' && <BotDetails bot={bot} conversationId={conversationId} save={save} choose={choose} failure={failure} />}
      {tab === 'topics' && <Topics owner={topics} conversationId={conversationId} />}
      {tab === 'memory' && <SkillsSection key={botPanel?.skillId} bot={bot} skillId={botPanel?.skillId} send={send} />}
      {tab === 'memory' && <MemoryPanel bot={bot} save={save} />}
      {tab === 'permissions' && <BotPermissions bot={bot} />}
    </PanelFrame>
  )
}
