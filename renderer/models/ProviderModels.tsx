/*
 * Lists the models of a connected provider with their key facts, searchable and in portions, and
 * lets user-added ones be taken off again. The models come from the parent and are only filtered
 * and cut here; nothing is changed locally after a removal or refresh. Both actions share one
 * task, so they also share the busy state and the messages below the list.
 */
import { useState } from 'react'

import type { ModelInfo } from '#contract/providers/model.ts'
import type { Provider } from '#contract/providers/provider.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { modelDisplayName } from '../common/modelDisplayName.ts'
import { useTask } from '../common/useTask.ts'
import { Button } from '../kit/Button.tsx'
import { Chip } from '../kit/Chip.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useTexts } from '../kit/texts.ts'
import { AddModel } from './AddModel.tsx'
import styles from './form.module.css'

/** Some providers list hundreds. */
const AT_ONCE = 20

/** What a built-in provider offers, with what is known of each model. */
export function ProviderModels({ provider, models }: { provider: Provider; models: readonly ModelInfo[] }) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const task = useTask(provider.id)
  const [query, setQuery] = useState('')
  // Grows by 50 with each press: of 130 models 20 are shown at first, then 70, 120 and at last
  // all. A search filters the full list before this cut, so it also finds models not yet shown.
  const [shown, setShown] = useState(AT_ONCE)
  const words = query.toLowerCase().split(/\s+/)
  // Each word must occur in name or id. The empty word from an empty query occurs in every text
  // and so filters nothing out.
  const found = models.filter(({ id, name }) => words.every((word) => `${name} ${id}`.toLowerCase().includes(word)))
  // The outer void drops the promise, as outcome and failure are shown through the task.
  const remove = (modelId: string): void => void task.run(() => requirePeer(peer).call('providers.removeModel', { providerId: provider.id, modelId }))
  const refresh = (): void => void task.run(async () => {
    // The fixed id matches the only provider whose page shows the refresh button; offering it for
    // another one means changing both places.
    const { count } = await requirePeer(peer).call('models.refresh', { providerId: 'openrouter' })
    task.setSuccess(t('models.refreshed', { count }))
  })
  // The search field depends on the number of all models, not of those found, so it does not
  // vanish while a query narrows the list.
  return (
    <SettingsSection title={t('models.models')} action={provider.id === 'openrouter' && <Button variant="secondary" disabled={!peer} loading={task.busy} onClick={refresh}>{t('models.refresh')}</Button>}>
      {models.length > AT_ONCE && (
        <div className={styles['form']}>
          <TextField
            label={t('models.search')}
            hideLabel
            type="search"
            placeholder={t('models.search')}
            value={query}
            onChange={(event) => setQuery(event.target.value)}
          />
        </div>
      )}
      {found.slice(0, shown).map((model) => (
        <SettingsRow key={model.id} label={modelDisplayName(model.name)} note={facts(model, t, language)}>
          {model.addedByUser && (
            <>
              <Chip>{t('models.addedByUser')}</Chip>
              <Button variant="ghost" aria-label={t('models.removeFromList', { id: model.id })} disabled={!peer || task.busy} onClick={() => remove(model.id)}>
                {t('models.remove')}
              </Button>
            </>
          )}
        </SettingsRow>
      ))}
      {found.length === 0 && <SettingsLine>{t('models.none')}</SettingsLine>}
      {found.length > shown && (
        <SettingsLine action={<Button variant="ghost" onClick={() => setShown(shown + 50)}>{t('models.more')}</Button>}>
          {t('models.count', { count: found.length })}
        </SettingsLine>
      )}
      {task.success && <SettingsLine tone="ok" role="status">{task.success}</SettingsLine>}
      {task.error && <SettingsLine tone="danger" role="alert">{task.error}</SettingsLine>}
      <AddModel provider={provider} known={models} />
    </SettingsSection>
  )
}

function facts({ id, name, contextWindow, maxTokens, input, reasoning, cost }: ModelInfo, t: Translator, language: Language): string {
  // At most four decimals, as prices can be fractions of a cent: in English 0.07512 becomes
  // $0.0751 and 3 becomes $3. The language sets the separators, but the dollar sign stays in
  // front.
  const price = (dollars: number): string => `$${dollars.toLocaleString(language, { maximumFractionDigits: 4 })}`
  // Parts that don't apply come out as false, null or another empty value and are filtered before
  // joining, so no stray separators remain. The id is given only if it differs from the name. One
  // missing price makes the whole price unknown, whereas a price of 0 is shown as $0; hence the
  // comparison with null.
  return [
    id !== name && id,
    t('models.contextWindow', { count: contextWindow.toLocaleString(language) }),
    maxTokens && t('models.maxTokens', { count: maxTokens.toLocaleString(language) }),
    input.includes('image') && t('models.images'),
    reasoning && t('models.reasoning'),
    cost.input === null || cost.output === null
      ? t('models.priceUnknown')
      : t('models.price', { input: price(cost.input), output: price(cost.output) }),
  ].filter(Boolean).join(' · ')
}
