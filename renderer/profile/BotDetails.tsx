/*
 * Lays out the details tab of a Bot's panel, choosing the sections by the Bot's kind and category.
 * Text fields write through one save function, while the model rows use another whose failure
 * comes back in as a prop. Nothing is kept in state here.
 */
import type { Bot } from '#contract/bots/bot.ts'

import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { BuiltinNorms } from '../roles/BuiltinNorms.tsx'
import { BuiltinUpdate } from '../roles/BuiltinUpdate.tsx'
import { CheckRows } from './CheckRows.tsx'
import { HookRows } from './HookRows.tsx'
import { InlineField } from './InlineField.tsx'
import { LogRetention } from './LogRetention.tsx'
import { ModelRows } from './ModelRows.tsx'
import { TopicLimits } from './TopicLimits.tsx'
import type { SaveBot } from './useBotEditor.ts'
import { UsedFolders } from './UsedFolders.tsx'

export interface BotDetailsProps {
  bot: Bot
  /** The topic beside the panel, once it has begun. */
  conversationId: string | undefined
  /**
   * Resolves to undefined once saved, or else to the problem.
   */
  save: SaveBot
  /** For choices, whose failure is told apart from them. */
  choose: SaveBot
  /**
   * The problem of the last choice, handed to the model rows; undefined after one that succeeded.
   */
  failure: string | undefined
}

/** Who the Bot is and how it works. */
export function BotDetails({ bot, conversationId, save, choose, failure }: BotDetailsProps) {
  const t = useT()
  // An agent gets its used folders and nothing else. The return stands after the hook, so the
  // order of hooks stays the same for every kind.
  if (bot.kind === 'agent') return <UsedFolders botId={bot.id} />
  // An image Bot goes without model, persona, norms and checks, but keeps hooks, folders and
  // limits.
  const isImageBot = bot.category === 'image'
  // Adopting built-in norms sends the norms they are expected to replace along with the new ones,
  // and turns the outcome into a boolean: no problem gives true. The topic's limits are keyed by
  // its id, so another topic starts them afresh.
  return (
    <>
      {bot.role && <BuiltinUpdate botId={bot.id} />}
      {!isImageBot && (
        <>
          <ModelRows bot={bot} save={choose} failed={failure} />
          <InlineField
            framed
            multiline
            label={t('workspace.persona')}
            placeholder={t('builtin.custom.personaHint')}
            value={bot.systemPrompt}
            maxLength={100_000}
            save={(systemPrompt) => save({ systemPrompt })}
          />
          <InlineField
            framed
            multiline
            label={t('builtin.profile.norms')}
            placeholder={t('builtin.custom.normsHint')}
            value={bot.norms ?? ''}
            maxLength={20_000}
            save={(norms) => save({ norms })}
          />
          <BuiltinNorms bot={bot} adopt={async (expectedNorms, norms) => (await save({ norms, expectedNorms })) === undefined} />
        </>
      )}
      <SettingsSection title={t('panel.atWork')}>
        {!isImageBot && <CheckRows bot={bot} save={save} />}
        <HookRows bot={bot} />
      </SettingsSection>
      <UsedFolders botId={bot.id} />
      <SettingsSection title={t('panel.limits')}>
        {conversationId !== undefined && <TopicLimits key={conversationId} botId={bot.id} conversationId={conversationId} />}
        <LogRetention botId={bot.id} />
      </SettingsSection>
    </>
  )
}
