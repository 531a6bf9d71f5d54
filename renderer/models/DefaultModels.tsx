/*
 * Sets two models: the one new Bots begin with and an auxiliary one for short tasks, which may
 * instead follow the default. Both are read from the settings, looked up in the catalog and
 * written back through the same update action, so they share one error line. The health of each is
 * asked for in a single call and shown beneath its row, with a way to the provider concerned. A
 * saved model that the catalog lacks stays visible as an unavailable option.
 */
import type { ModelPreference, ThinkingLevel } from '#contract/providers/modelReference.ts'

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
import { HealthLine } from './HealthLine.tsx'
import { useModelHealth } from './useModelHealth.ts'

/**
 * Stands in the select for having no auxiliary model. It is never stored; `chooseAuxiliary` turns
 * it into null.
 */
const FOLLOW = 'follow'

/** What new Bots begin with, and what does the small work beside them. */
export function DefaultModels({ catalog, open }: { catalog: Catalog; open: (provider: string) => void }) {
  const t = useT()
  const { models, providers, loading } = catalog
  const { settings, update } = useSettings()
  const { error, run } = useAction()
  const options = useModelOptions(models, providers, true)
  // Null and missing settings both become undefined, so the code below has one form of 'nothing
  // saved' to deal with.
  const saved = settings?.defaultModel ?? undefined
  const auxiliary = settings?.auxiliaryModel ?? undefined
  // The results come in the order of the arguments: default first, auxiliary second.
  const [health, auxiliaryHealth] = useModelHealth(catalog, saved, auxiliary)
  const find = (key: string) => models.find((model) => modelKey(model) === key)
  const value = saved ? modelKey(saved) : ''
  const model = find(value)
  const levels = thinkingLevelsOf(model)
  /** With the saved model among them also when it can't be had now. */
  const withSaved = (chosen: ModelPreference | undefined) =>
    chosen && !loading && !find(modelKey(chosen))
      ? [{ value: modelKey(chosen), label: t('workspace.modelUnavailable', { model: chosen.id }) }, ...options]
      : options

  // A key that is not in the catalog, such as that of the unavailable entry, changes nothing.
  const choose = (key: string, thinkingPreference: ThinkingLevel | null): void => {
    const chosen = find(key)
    if (!chosen) return
    const { provider, id } = chosen
    // The level is fitted to the chosen model, but the preference is kept as asked. When only the
    // model changes, the select hands the saved preference in again, so it is weighed anew for
    // each model.
    const thinkingLevel = normalizedThinking(chosen, thinkingPreference)
    void run(() => update({ defaultModel: { provider, id, thinkingLevel, thinkingPreference } }))
  }
  const chooseAuxiliary = (key: string): void => {
    const chosen = find(key)
    // Three cases: a known model is saved by provider and id, FOLLOW saves null, and any other key
    // is ignored. Without the check for FOLLOW, picking the unavailable entry would wipe the saved
    // choice. No thinking level is stored for this model.
    if (chosen || key === FOLLOW) void run(() => update({ auxiliaryModel: chosen ? { provider: chosen.provider, id: chosen.id } : null }))
  }
  return (
    <SettingsSection title={t('models.defaultModel')}>
      <SettingsRow icon="bot" tone="violet" label={t('models.forNewBots')} note={t('models.defaultNote')}>
        <AppSelect
          label={t('models.defaultModel')}
          hideLabel
          variant="pill"
          value={value}
          options={withSaved(saved)}
          disabled={models.length === 0}
          change={(key) => choose(key, saved?.thinkingPreference ?? null)}
        />
      </SettingsRow>
      {saved && health && <HealthLine model={saved} reason={health} providers={providers} open={open} />}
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
      <SettingsRow icon="edit" tone="teal" label={t('models.forShortTasks')} note={t('models.auxiliaryNote')}>
        <AppSelect
          label={t('models.auxiliaryModel')}
          hideLabel
          variant="pill"
          value={auxiliary ? modelKey(auxiliary) : FOLLOW}
          options={[{ value: FOLLOW, label: t('models.auxiliaryFollow') }, ...withSaved(auxiliary)]}
          change={chooseAuxiliary}
        />
      </SettingsRow>
      {auxiliary && auxiliaryHealth && <HealthLine model={auxiliary} reason={auxiliaryHealth} providers={providers} open={open} />}
      {error && <SettingsLine tone="danger" role="alert">{t('setup.failed')}</SettingsLine>}
    </SettingsSection>
  )
}
