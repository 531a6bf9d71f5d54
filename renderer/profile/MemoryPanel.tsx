/*
 * Combines a Bot's memory settings with the view of its memories. The two settings are saved on
 * the Bot through `save`, and the controls follow the `bot` prop, so a change shows once the Bot
 * itself has changed. The maintenance hook adds the time of the last extraction and any notices.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { messageDateTime } from '../common/timeLabels.ts'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { Switch } from '../kit/Switch.tsx'
import { useTexts } from '../kit/texts.ts'
import { MemoryFallbackNotice, MemoryMaintenanceNotice } from '../memory/MemoryNotices.tsx'
import { MemoryScopeView } from '../memory/MemoryScopeView.tsx'
import { useMemoryMaintenance } from '../memory/useMemoryMaintenance.ts'
import type { SaveBot } from './useBotEditor.ts'

/** What the Bot remembers, and whether it asks before it does. */
export function MemoryPanel({ bot, save }: { bot: Bot; save: SaveBot }) {
  const { t, language } = useTexts()
  const [failed, setFailed] = useState(false)
  // A Bot that has never set this counts as extracting; only an explicit false turns it off.
  const isExtracting = bot.memoryExtraction !== false
  // The hook may have nothing to give yet. The empty object then leaves all three values
  // undefined, so no time or notice is shown.
  const { lastExtractionAt, issue, fallback } = useMemoryMaintenance(bot.id, isExtracting) ?? {}
  // `save` resolves to undefined on success and to something else on failure. Only that difference
  // is used here, as the message shown is a fixed one, and a later success clears it.
  const change = async (patch: Parameters<SaveBot>[0]): Promise<void> => setFailed((await save(patch)) !== undefined)
  // Without a last extraction the second part is dropped before joining, so the note has no
  // trailing space.
  const note = [
    t('workspace.memoryExtractionNote'),
    lastExtractionAt && t('memorySettings.maintenance.lastExtraction', { time: messageDateTime(new Date(lastExtractionAt), language) }),
  ].filter(Boolean).join(' ')
  // The key on `MemoryScopeView` remounts it for another Bot, so no state of the previous one is
  // carried over.
  return (
    <>
      <SettingsSection title={t('skills.memoryTitle')}>
        <SettingsRow stacked label={t('workspace.memoryMode')}>
          <SegmentedControl
            label={t('workspace.memoryMode')}
            options={[{ value: 'auto', label: t('workspace.memoryAuto') }, { value: 'ask', label: t('workspace.memoryAsk') }]}
            value={bot.memoryMode ?? 'auto'}
            onValueChange={(memoryMode) => void change({ memoryMode })}
          />
        </SettingsRow>
        <SettingsRow label={t('workspace.memoryExtraction')} note={note}>
          <Switch label={t('workspace.memoryExtraction')} checked={isExtracting} onCheckedChange={(memoryExtraction) => void change({ memoryExtraction })} />
        </SettingsRow>
        {failed && <SettingsLine tone="danger" role="alert">{t('workspace.memoryExtractionFailed')}</SettingsLine>}
        {issue && <MemoryMaintenanceNotice issue={issue} />}
        {fallback && <MemoryFallbackNotice fallback={fallback} />}
      </SettingsSection>
      <MemoryScopeView key={bot.id} owner={{ scope: 'bot', ownerId: bot.id }} />
    </>
  )
}
