/*
 * Edits how many days and megabytes of command output are kept for one Bot. The values live in the
 * shared settings under the Bot's id, and a Bot without an entry shows the standard ones.
 */
import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { NumberRow } from '../common/NumberRow.tsx'
import { useSettingsChange } from '../common/useSettingsChange.ts'
import { SettingsFold } from '../kit/settings/SettingsFold.tsx'

const standard = { days: 30, megabytes: 200 }

/** How long what the Bot's commands printed is kept, and how much of it. */
export function LogRetention({ botId }: { botId: string }) {
  const { peer } = useRpc()
  const { settings, t } = useSettings()
  const { change } = useSettingsChange()
  const kept = settings?.commandLogRetention?.[botId] ?? standard
  // The spreads keep other Bots' entries and this Bot's other value. From 30 days and 200 MB,
  // `save({ days: 7 })` sends 7 and 200, so the first edit also writes down the standard value
  // that wasn't touched.
  const save = (part: Partial<typeof standard>): Promise<boolean> =>
    change({ commandLogRetention: { ...settings?.commandLogRetention, [botId]: { ...kept, ...part } } })
  const disabled = !peer || !settings
  return (
    <SettingsFold icon="terminal" tone="ink" title={t('workspace.commandLogRetention')} summary={t('workspace.commandLogRetentionNote', kept)}>
      <NumberRow label={t('workspace.commandLogDays')} unit={t('settings.days')} value={kept.days} min={1} max={3650} disabled={disabled} save={(days) => save({ days })} />
      <NumberRow label={t('workspace.commandLogMegabytes')} unit="MB" value={kept.megabytes} min={1} max={10_000} disabled={disabled} save={(megabytes) => save({ megabytes })} />
    </SettingsFold>
  )
}
