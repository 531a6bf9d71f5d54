/*
 * Asks which of the offered models to use and hands its id to onChoose. With models it shows radio
 * buttons, and with none a field for typing a name; both write the same chosen state, so
 * submitting works alike for either. The choice is kept apart from the search: filtering changes
 * what is shown, not what is chosen.
 */
import { useState } from 'react'

import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import type { ModelOffer } from './modelOffer.ts'
import styles from './ModelStep.module.css'
import { SetupStep } from './SetupStep.tsx'
import { useSubmit } from './useSubmit.ts'

export interface ModelStepProps {
  models: ModelOffer['models']
  onBack: () => void
  /**
   * While its promise is pending the button shows loading; a rejection appears as the error beside
   * it.
   */
  onChoose: (id: string) => Promise<void>
}

/** Up to so many are seen at a glance. */
const SEARCH_FROM = 8

export function ModelStep({ models, onBack, onChoose }: ModelStepProps) {
  const t = useT()
  // The first model is preselected, so the caller's order decides the suggestion. An empty list
  // gives '', which keeps the button disabled until a name is entered.
  const [chosen, setChosen] = useState(models[0]?.id ?? '')
  // Its field appears from the ninth model on; up to eight the query stays empty and hides
  // nothing.
  const [query, setQuery] = useState('')
  // Trimmed for the typed name, where stray spaces would become part of the id.
  const { busy, error, submit } = useSubmit(() => onChoose(chosen.trim()))
  const words = query.toLowerCase().split(/\s+/)
  // Each word must occur somewhere in name or id, in whatever order: 'mini gpt' finds 'GPT Mini'.
  // An empty query splits into [''], which every text includes, so all models are shown.
  const shown = models.filter(({ id, name }) => words.every((word) => `${name} ${id}`.toLowerCase().includes(word)))

  return (
    <SetupStep title={t('setup.modelTitle')} subtitle={t('setup.modelSubtitle')} onBack={onBack} onSubmit={submit}>
      {models.length === 0 ? (
        <TextField
          label={t('setup.modelName')}
          description={t('setup.modelNameHint')}
          spellCheck={false}
          value={chosen}
          onChange={(event) => setChosen(event.target.value)}
        />
      ) : (
        <div className={styles['choice']}>
          {models.length > SEARCH_FROM && (
            <TextField
              label={t('setup.modelSearch')}
              hideLabel
              type="search"
              placeholder={t('setup.modelSearch')}
              value={query}
              onChange={(event) => setQuery(event.target.value)}
            />
          )}
          <fieldset className={styles['models']}>
            <legend className={styles['legend']}>{t('setup.modelTitle')}</legend>
            {shown.map(({ id, name }) => (
              <label key={id} title={id} className={styles['model']}>
                <input type="radio" name="model" checked={id === chosen} onChange={() => setChosen(id)} />
                <span>{name}</span>
                <Icon name="check" size={18} />
              </label>
            ))}
            {shown.length === 0 && <p className={styles['none']}>{t('setup.modelNone')}</p>}
          </fieldset>
        </div>
      )}
      <div className={styles['actions']}>
        <Button type="submit" disabled={chosen.trim() === ''} loading={busy}>{t('common.continue')}</Button>
        {error && <p role="alert" className={styles['error']}>{error}</p>}
      </div>
    </SetupStep>
  )
}
