/*
 * Draws the one setting for the time limit of background commands, in minutes.
 */
import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { NumberRow } from '../common/NumberRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useSettingsChange } from '../common/useSettingsChange.ts'

/** How long a command may go on behind the conversation. */
export function CommandLimit() {
  const { peer } = useRpc()
  const { settings, t } = useSettings()
  const { change } = useSettingsChange()
  // Accepts half an hour to a whole day, 30 to 1440 minutes, and shows 120 until the settings are
  // there. What change returns is passed on to NumberRow as the result of the save.
  return (
    <SettingsSection title={t('settings.backgroundCommands')}>
      <NumberRow
        label={t('settings.backgroundLimit')}
        note={t('settings.backgroundLimitNote')}
        unit={t('settings.minutes')}
        value={settings?.backgroundCommandLimitMinutes ?? 120}
        min={30}
        max={1440}
        disabled={!peer}
        save={(backgroundCommandLimitMinutes) => change({ backgroundCommandLimitMinutes })}
      />
    </SettingsSection>
  )
}
