/*
 * Turns models into combobox options with a label, search keywords and a line of details, and
 * rebuilds them when the models, providers, grouping or texts change. Provider names are looked up
 * once by id and serve both the keywords and the group headings.
 */
import { useMemo } from 'react'

import type { ModelInfo } from '#contract/providers/model.ts'
import type { Provider } from '#contract/providers/provider.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { ComboboxOption } from '../kit/combobox/options.ts'
import { useTexts } from '../kit/texts.ts'
import { modelDisplayName } from './modelDisplayName.ts'
import { modelKey } from './modelKey.ts'

/** Models to choose from. Grouped by provider, a value is the model's key; else its id. */
export function useModelOptions(
  models: readonly ModelInfo[],
  providers: readonly Pick<Provider, 'id' | 'name'>[],
  grouped = false,
): ComboboxOption[] {
  const { t, language } = useTexts()
  return useMemo(() => {
    const names = new Map(providers.map(({ id, name }) => [id, name]))
    // Set after the map is filled, so these translated titles replace the names the providers
    // bring, and exist even when the list lacks them.
    names.set('openai-chatgpt', t('chatgpt.title')).set('chatgpt-codex', t('chatgpt.codex.title'))
    const options = models.map((model): ComboboxOption => {
      const { provider, id, name } = model
      return {
        value: grouped ? modelKey(model) : id,
        label: modelDisplayName(name),
        keywords: [name, id, provider, names.get(provider) ?? ''],
        secondary: details(model, t, language),
        ...(grouped && { group: names.get(provider) ?? provider }),
      }
    })
    // Brings the options of one group together without sorting: groups stand in the order of their
    // first model, so A1, B1, A2 becomes A1, A2, B1.
    return grouped ? [...Map.groupBy(options, ({ group }) => group).values()].flat() : options
  }, [models, providers, grouped, t, language])
}

function details({ addedByUser, contextWindow, input, reasoning, cost }: ModelInfo, t: Translator, language: Language): string {
  // Only null is unknown; a price of 0 shows as $0.
  const price = (dollars: number | null): string => (dollars === null ? t('models.unknownPrice') : `$${dollars}`)
  return [
    addedByUser && t('models.addedByUser'),
    t('models.contextWindow', { count: contextWindow.toLocaleString(language) }),
    input.includes('image') && t('models.images'),
    reasoning && t('models.reasoning'),
    `${price(cost.input)} / ${price(cost.output)}`,
  ].filter(Boolean).join(' · ')
}
