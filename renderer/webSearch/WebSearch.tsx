/*
 * Draws the settings for the service that Bots search with. The selected provider decides which
 * field follows: a key for Brave and Tavily, an address for SearXNG, none for the others.
 * `useWebSearch` holds the stored configuration and the pending choice and makes the calls, while
 * the fields here check a text before they hand it to `save`. Below them come the lines for an
 * agreement that is still due, for removal and for an error.
 */
import { type SearchChoice, SearchChoiceSchema, type SearchConfig } from '#contract/search/webSearch.ts'

import { Button } from '../kit/Button.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { CommittedField } from './CommittedField.tsx'
import { useWebSearch } from './useWebSearch.ts'

/**
 * The order here is the order in the select. `satisfies` refuses a name that the contract doesn't
 * know, but doesn't notice when one of the contract's providers is left out; `as const` keeps the
 * names exact, so that text keys can be built from them.
 */
const providers = ['keyless', 'duckduckgo', 'bing', 'brave', 'tavily', 'searxng'] as const satisfies readonly SearchConfig['provider'][]

/** With which service Bots search the web. What needs a key or an address is stored once that is there. */
export function WebSearch() {
  const t = useT()
  const { config, provider, ready, error, choose, save, agree, remove } = useWebSearch()
  // The stored configuration counts only while its own provider is selected. With Bing stored and
  // Tavily just picked this is undefined, so the lines for agreeing and removing, which would act
  // on Bing, don't stand below Tavily.
  const saved = config?.provider === provider ? config : undefined
  // Parses the whole choice, provider included, with the contract's schema, so a text is judged as
  // part of what would be sent.
  const isValid = (choice: SearchChoice): boolean => SearchChoiceSchema.safeParse(choice).success
  return (
    <SettingsSection title={t('search.title')}>
      <SettingsRow icon="globe" tone="blue" label={t('search.provider')} note={t(`search.sends.${provider}`)}>
        <AppSelect
          label={t('search.provider')}
          hideLabel
          variant="pill"
          value={provider}
          options={providers.map((value) => ({ value, label: t(`search.${value}`) }))}
          disabled={!ready}
          change={(value) => {
            // Looking the value up in the list gives it the exact type that `choose` needs; a
            // value that isn't listed is ignored.
            const chosen = providers.find((known) => known === value)
            if (chosen) void choose(chosen)
          }}
        />
      </SettingsRow>
      {(provider === 'brave' || provider === 'tavily') && (
        <SettingsRow stacked label={t('search.key')}>
          <CommittedField
            key={provider}
            secret
            label={t('search.key')}
            placeholder={saved?.configured ? t('search.keySaved') : ''}
            value=""
            invalid={t('search.keyInvalid')}
            disabled={!ready}
            isValid={(apiKey) => isValid({ provider, apiKey })}
            save={(apiKey) => save({ provider, apiKey })}
          />
        </SettingsRow>
      )}
      {provider === 'searxng' && (
        <SettingsRow stacked label={t('search.server')}>
          <CommittedField
            label={t('search.server')}
            placeholder="https://search.example.com"
            value={saved?.provider === 'searxng' ? saved.baseUrl : ''}
            invalid={t('search.serverInvalid')}
            disabled={!ready}
            isValid={(baseUrl) => isValid({ provider, baseUrl })}
            save={(baseUrl) => save({ provider, baseUrl })}
          />
        </SettingsRow>
      )}
      {saved?.configured && !saved.disclosed && (
        <SettingsLine tone="warn" action={<Button variant="ghost" disabled={!ready} onClick={() => void agree()}>{t('search.agree')}</Button>}>
          {t('search.rechoose', { provider: saved.provider === 'searxng' ? saved.baseUrl : t(`search.${saved.provider}`) })}
        </SettingsLine>
      )}
      {saved?.configured && saved.provider !== 'keyless' && (
        <SettingsLine action={<Button variant="ghost" aria-label={t('search.remove')} disabled={!ready} onClick={() => void remove()}>{t('search.removeShort')}</Button>} />
      )}
      {error && <SettingsLine tone="danger" role="alert">{t(error)}</SettingsLine>}
    </SettingsSection>
  )
}
