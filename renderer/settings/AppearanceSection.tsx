/*
 * Draws the choices of language, theme and chat font size. What is selected comes from the shared
 * settings and not from local state, so a press sends a change and the control moves once the
 * settings themselves have changed.
 */
import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useSettingsChange } from '../common/useSettingsChange.ts'

/**
 * The order here is the order on screen. Each value is also the end of a text key, such as
 * language.zh, so a value added here needs its text as well.
 */
const languages = ['system', 'zh', 'en'] as const
const themes = ['system', 'light', 'dark'] as const
const fontSizes = ['small', 'medium', 'large'] as const

export function AppearanceSection() {
  const { peer } = useRpc()
  const { settings, theme, t } = useSettings()
  // One hook serves the three controls, so a single line at the end reports a failed change for
  // them all.
  const { failed, change } = useSettingsChange()
  // Each control sends only its own field. Until the settings are there, language shows 'system'
  // and font size 'medium'; without a peer the controls are disabled.
  return (
    <SettingsSection title={t('settings.languageTheme')}>
      <SettingsRow label={t('language.label')} note={t('language.note')}>
        <SegmentedControl
          label={t('language.label')}
          options={languages.map((value) => ({ value, label: t(`language.${value}`) }))}
          value={settings?.language ?? 'system'}
          onValueChange={(language) => void change({ language })}
          disabled={!peer}
        />
      </SettingsRow>
      <SettingsRow label={t('theme.label')} note={t('settings.themeNote')}>
        <SegmentedControl
          label={t('theme.label')}
          options={themes.map((value) => ({ value, label: t(`theme.${value}`) }))}
          value={theme}
          onValueChange={(next) => void change({ theme: next })}
          disabled={!peer}
        />
      </SettingsRow>
      <SettingsRow label={t('chatFont.label')} note={t('settings.chatFontNote')}>
        <SegmentedControl
          label={t('chatFont.label')}
          options={fontSizes.map((value) => ({ value, label: t(`chatFont.${value}`) }))}
          value={settings?.chatFontSize ?? 'medium'}
          onValueChange={(chatFontSize) => void change({ chatFontSize })}
          disabled={!peer}
        />
      </SettingsRow>
      {failed && <SettingsLine tone="danger" role="alert">{t('settings.notSaved')}</SettingsLine>}
    </SettingsSection>
  )
}
