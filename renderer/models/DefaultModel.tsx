/*
 * Lets the user pick the model new Bots start with and, where that model offers a choice, how much
 * it thinks. Both controls go through one function that looks the model up in the catalog and
 * writes the whole default anew. The selection is not held here but read from the settings, so the
 * controls show what is stored there.
 */
import type { ThinkingLevel } from '#contract/providers/modelReference.ts'

import { useSettings } from '../base/settings.ts'
import { modelKey } from '../common/modelKey.ts'
import { normalizedThinking, thinkingLevelsOf } from '../common/thinkingLevel.ts'
import { useAction } from '../common/useAction.ts'
import type { Catalog } from '../common/useCatalog.ts'
import { useModelOptions } from '../common/useModelOptions.ts'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'

/** What new Bots begin with. */
export function DefaultModel({ catalog: { models, providers, loading } }: { catalog: Catalog }) {
  const t = useT()
  const { settings, update } = useSettings()
  const { error, run } = useAction()
  const options = useModelOptions(models, providers, true)
  const saved = settings?.defaultModel
  // An empty string stands for no saved default, and `isGone` relies on that.
  const value = saved ? modelKey(saved) : ''
  const find = (key: string) => models.find((model) => modelKey(model) === key)
  const model = find(value)
  // While the catalog loads, a missing model proves nothing, so it is not called unavailable yet.
  // Once it is, an extra option with the same value keeps the select from pointing at nothing.
  const isGone = value !== '' && !model && !loading
  const levels = thinkingLevelsOf(model)
  const choose = (key: string, thinkingPreference: ThinkingLevel | null): void => {
    const chosen = find(key)
    // Picking the entry of an unavailable model ends here, so the saved default is not
    // overwritten.
    if (!chosen) return
    const { provider, id } = chosen
    // The level is worked out for this model, while the preference is stored as it was asked for.
    // Changing the model passes the old preference in again, so a wish that one model can't meet
    // is not lost for the next.
    const thinkingLevel = normalizedThinking(chosen, thinkingPreference)
    void run(() => update({ defaultModel: { provider, id, thinkingLevel, thinkingPreference } }))
  }
  return (
    <SettingsSection title={t('models.defaultModel')}>
      <SettingsRow icon="bot" tone="violet" label={t('models.forNewBots')} note={t('models.defaultNote')}>
        <AppSelect
          label={t('models.defaultModel')}
          hideLabel
          variant="pill"
          value={value}
          options={isGone ? [{ value, label: t('workspace.modelUnavailable', { model: saved?.id ?? '' }) }, ...options] : options}
          disabled={models.length === 0}
          change={(key) => choose(key, saved?.thinkingPreference ?? null)}
        />
      </SettingsRow>
      {model && levels.length > 1 && (
        <SettingsRow icon="bolt" tone="amber" label={t('models.thinking')}>
          <SegmentedControl
            label={t('models.thinking')}
            options={levels.map((level) => ({ value: level, label: t(`models.thinking.${level}`) }))}
            value={normalizedThinking(model, saved?.thinkingLevel)}
            onValueChange={(level) => choose(value, level)}
          />
        </SettingsRow>
      )}
      {error && <SettingsLine tone="danger" role="alert">{t('setup.failed')}</SettingsLine>}
    </SettingsSection>
  )
}
