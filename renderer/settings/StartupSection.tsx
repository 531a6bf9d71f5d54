import { hasText } from '#contract/text/dictionary.ts'

import { hostPlatform } from '../base/hostPlatform.ts'
import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { Switch } from '../kit/Switch.tsx'
import { isEditable } from './backgroundService.ts'
import { useBackgroundService } from './useBackgroundService.ts'
import { useSettingsChange } from '../common/useSettingsChange.ts'

const starts = ['off', 'window', 'background'] as const
const exits = ['stop', 'continue'] as const

/** What starts with the computer, and what stays when the window closes. */
export function StartupSection() {
  const { peer } = useRpc()
  const { settings, t } = useSettings()
  const { failed, change } = useSettingsChange()
  const { state, saving, failure, save } = useBackgroundService()

  const startsBackground = state?.preferences.startAtLogin ?? false
  const editable = isEditable(state)
  const manageable = editable && state?.management.available === true
  const start = settings?.openAtLogin ? 'window' : startsBackground ? 'background' : 'off'
  const chooseStart = async (choice: (typeof starts)[number]): Promise<void> => {
    if (saving) return
    if (choice === 'window') {
      await change({ openAtLogin: true })
      return
    }
    // What starts now goes away only once its successor is there.
    if (choice === 'background' && !startsBackground && !(await save({ startAtLogin: true }))) return
    if (settings?.openAtLogin && !(await change({ openAtLogin: false }))) return
    if (choice === 'off' && startsBackground) await save({ startAtLogin: false })
  }
  const reason = state && !state.management.available ? `background.reason.${state.management.reason}` : ''
  const unavailable = hasText(reason) ? t(reason) : undefined
  const staysAlone = ['darwin', 'win32'].includes(hostPlatform() ?? '')
  return (
    <SettingsSection title={t('settings.startup')}>
      <SettingsRow label={t('startup.loginStart')} note={t(`startup.loginStart.${start}Note`)}>
        <SegmentedControl
          label={t('startup.loginStart')}
          options={starts.map((value) => ({
            value,
            label: t(`startup.loginStart.${value}`),
            ...(value === 'background' && !startsBackground && !manageable && { disabled: true, ...(unavailable && { title: unavailable }) }),
          }))}
          value={start}
          disabled={!peer || !settings || (startsBackground && !manageable)}
          onValueChange={(choice) => void chooseStart(choice)}
        />
      </SettingsRow>
      {unavailable && <SettingsLine>{unavailable}</SettingsLine>}
      {staysAlone && (
        <SettingsRow label={t('background.exit')} note={t('background.note')}>
          <SegmentedControl
            label={t('background.exit')}
            options={exits.map((value) => ({ value, label: t(`background.independent.${value}`) }))}
            value={state?.preferences.exitBehavior}
            disabled={!editable}
            onValueChange={(exitBehavior) => void save({ exitBehavior })}
          />
        </SettingsRow>
      )}
      <SettingsRow label={t('settings.showTrayIcon')} note={t('settings.showTrayIconNote')}>
        <Switch
          label={t('settings.showTrayIcon')}
          checked={settings?.showTrayIcon ?? false}
          disabled={!peer}
          onCheckedChange={(showTrayIcon) => void change({ showTrayIcon })}
        />
      </SettingsRow>
      {failure && <SettingsLine tone="danger" role="alert">{t(`background.${failure}`)}</SettingsLine>}
      {failed && <SettingsLine tone="danger" role="alert">{t('settings.notSaved')}</SettingsLine>}
    </SettingsSection>
  )
}
