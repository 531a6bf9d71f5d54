/*
 * Lets a person pick the model a Bot answers with and, where the model has more than one level,
 * how long it thinks. The Bot stores a provider and a model id, which `modelKey` joins into one
 * key for the select and for lookups in the catalog. Picking an entry turns the key back into the
 * two fields and saves them. The remaining lines tell a stored model that has gone from a catalog
 * that is empty or couldn't be loaded.
 */
import type { Bot } from '#contract/bots/bot.ts'
import { loopbackProviderHost } from '#contract/providers/endpoint.ts'

import { useNavigation } from '../base/navigation.ts'
import { modelKey } from '../common/modelKey.ts'
import { resolveThinkingLevel, thinkingLevelsOf } from '../common/thinkingLevel.ts'
import { useCatalog } from '../common/useCatalog.ts'
import { useModelOptions } from '../common/useModelOptions.ts'
import { Button } from '../kit/Button.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import type { SaveBot } from './useBotEditor.ts'

/** With which model the Bot answers from its next reply on, and how long it thinks. */
export function ModelRows({ bot, save, failed }: { bot: Bot; save: SaveBot; failed: string | undefined }) {
  const t = useT()
  const { openSettings } = useNavigation()
  const catalog = useCatalog()
  const options = useModelOptions(catalog.models, catalog.providers, true)
  const { modelProvider, modelId } = bot
  // Both halves are needed to name a model; with either one missing the Bot counts as having none
  // chosen.
  const value = modelProvider && modelId ? modelKey({ provider: modelProvider, id: modelId }) : ''
  const find = (key: string) => catalog.models.find((model) => modelKey(model) === key)
  const model = find(value)
  const isKnown = !catalog.loading && !catalog.error
  // Waits for a catalog that loaded without error. Otherwise a stored model would be called gone
  // each time the list is still loading.
  const isGone = value !== '' && !model && isKnown
  const levels = thinkingLevelsOf(model)
  const provider = catalog.providers.find(({ id }) => id === modelProvider)
  // `URL.parse` gives null for a malformed address instead of throwing, so a bad `baseUrl` can't
  // break the rendering. Only a provider with `custom` auth can count as local.
  const isLocal = provider?.auth === 'custom' && loopbackProviderHost(URL.parse(provider.baseUrl ?? '')?.hostname ?? '')
  // Picking the current model saves nothing, and neither does the entry for a model that is gone,
  // since the catalog has no match for its key.
  const choose = (key: string): void => {
    const chosen = find(key)
    if (chosen && key !== value) void save({ modelProvider: chosen.provider, modelId: chosen.id })
  }
  // A model that is gone is put before the other options so that the select still has an entry for
  // its value. A thinking level is written to both `thinkingLevel` and `thinkingPreference`. In
  // the error line a failed save takes precedence over a failed catalog, and Retry appears only
  // for the catalog because it can't repeat a save.
  return (
    <SettingsSection title={t('workspace.model')}>
      <SettingsRow stacked label={t('panel.answersWith')} note={model && provider && t(isLocal ? 'panel.modelHere' : 'panel.modelAway', { name: provider.name })}>
        <AppSelect
          label={t('workspace.model')}
          hideLabel
          value={value}
          options={isGone ? [{ value, label: t('workspace.modelUnavailable', { model: modelId ?? '' }) }, ...options] : options}
          disabled={catalog.models.length === 0}
          change={choose}
        />
      </SettingsRow>
      {model && levels.length > 1 && (
        <SettingsRow stacked label={t('models.thinking')}>
          <SegmentedControl
            label={t('models.thinking')}
            options={levels.map((level) => ({ value: level, label: t(`models.thinking.${level}`) }))}
            value={resolveThinkingLevel(model, bot.thinkingLevel)}
            onValueChange={(thinkingLevel) => void save({ thinkingLevel, thinkingPreference: thinkingLevel })}
          />
        </SettingsRow>
      )}
      {(catalog.error || failed) && (
        <SettingsLine tone="danger" role="alert" action={!failed && <Button variant="ghost" onClick={catalog.reload}>{t('common.retry')}</Button>}>
          {failed ?? t('models.loadFailed')}
        </SettingsLine>
      )}
      {isGone && catalog.models.length > 0 && <SettingsLine tone="warn">{t('panel.modelGone')}</SettingsLine>}
      {isKnown && catalog.models.length === 0 && (
        <SettingsLine tone="warn" action={<Button variant="ghost" onClick={() => openSettings('models')}>{t('settings.models')}</Button>}>
          {t('panel.modelMissing')}
        </SettingsLine>
      )}
    </SettingsSection>
  )
}
