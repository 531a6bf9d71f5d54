import { useState } from 'react'

import type { SettingsPatch } from '#contract/settings/settings.ts'

import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { DataSection } from './DataSection.tsx'

const languages = ['system', 'zh', 'en'] as const
const themes = ['system', 'light', 'dark'] as const

export function Page() {
  const { peer } = useRpc()
  const { settings, theme, update, t } = useSettings()
  const [failed, setFailed] = useState(false)
  // The controls stay usable meanwhile: one that is disabled loses the keyboard's focus.
  const change = (patch: SettingsPatch): void => {
    setFailed(false)
    update(patch).catch(() => setFailed(true))
  }
  return (
    <SettingsPage>
      <SettingsSection title={t('settings.languageTheme')}>
        <SettingsRow label={t('language.label')} note={t('language.note')}>
          <SegmentedControl
            label={t('language.label')}
            options={languages.map((value) => ({ value, label: t(`language.${value}`) }))}
            value={settings?.language ?? 'system'}
            onValueChange={(language) => change({ language })}
            disabled={!peer}
          />
        </SettingsRow>
        <SettingsRow label={t('theme.label')} note={t('settings.themeNote')}>
          <SegmentedControl
            label={t('theme.label')}
            options={themes.map((value) => ({ value, label: t(`theme.${value}`) }))}
            value={theme}
            onValueChange={(next) => change({ theme: next })}
            disabled={!peer}
          />
        </SettingsRow>
        {failed && <SettingsLine tone="danger" role="alert">{t('setup.failed')}</SettingsLine>}
      </SettingsSection>
      <DataSection />
    </SettingsPage>
  )
}
