/*
 * Lists the models of a custom provider's draft and lets the person add, fetch, adjust and remove
 * them. The rows live in the editor's draft, while the name being typed and the number of rows
 * shown are local state. Each row combines what the person entered with the capabilities looked up
 * by its trimmed id: an entered value wins, and a looked-up one serves as summary text or
 * placeholder. Looked-up values are not copied into the draft, so an empty field stays empty when
 * it is saved.
 */
import { type FormEvent, useState } from 'react'

import type { CustomModelCapabilities } from '#contract/providers/customProvider.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

import { Button } from '../../kit/Button.tsx'
import { SegmentedControl } from '../../kit/SegmentedControl.tsx'
import { SettingsFold } from '../../kit/settings/SettingsFold.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useTexts } from '../../kit/texts.ts'
import styles from '../form.module.css'
import { type DraftModel, modelRow } from './draft.ts'
import type { CustomProviderEditor } from './useCustomProvider.ts'

/** Some gateways list hundreds. */
const AT_ONCE = 30

/** The models that Bots may use of a service of the person's own. */
export function CustomModels({ editor: { draft, change, capabilities, task, fetchModels } }: { editor: CustomProviderEditor }) {
  const { t, language } = useTexts()
  const [name, setName] = useState('')
  // Grows by 100 with each press of the button: 30 rows, then 130, then 230. The draft holds all
  // of them meanwhile, so hidden rows are saved too.
  const [shown, setShown] = useState(AT_ONCE)
  // An explicit undefined in part overwrites the old value in the spread; that is how a choice
  // goes back to automatic.
  const edit = (row: string, part: Partial<DraftModel>): void =>
    change({ models: draft.models.map((model) => (model.row === row ? { ...model, ...part } : model)) })
  // A blank name does nothing. A name that is already listed adds no second row but still empties
  // the field, as duplicate ids would make the save fail. A new row goes on top, where it is
  // visible even when the list is cut off.
  const add = (event: FormEvent): void => {
    event.preventDefault()
    const id = name.trim()
    if (!id) return
    if (!draft.models.some((model) => model.id === id)) change({ models: [modelRow({ id }), ...draft.models] })
    setName('')
  }
  // This form stands apart from the connection form, so Enter in the name field adds a model
  // instead of saving the provider.
  return (
    <SettingsSection title={t('models.models')} action={<Button variant="secondary" disabled={task.busy} onClick={fetchModels}>{t('models.custom.fetchModels')}</Button>}>
      <form className={styles['form']} onSubmit={add} noValidate>
        <div className={styles['add']}>
          <TextField label={t('models.custom.modelName')} spellCheck={false} autoComplete="off" autoCapitalize="none" value={name} onChange={(event) => setName(event.target.value)} />
          <Button type="submit" variant="secondary" disabled={name.trim() === ''}>{t('models.custom.addModel')}</Button>
        </div>
      </form>
      {draft.models.length === 0 && <SettingsLine>{t('models.custom.noModels')}</SettingsLine>}
      {draft.models.slice(0, shown).map((model) => (
        <SettingsFold key={model.row} title={model.id} summary={summary(model, capabilities.get(model.id.trim()), t, language)}>
          <ModelLimits
            model={model}
            known={capabilities.get(model.id.trim())}
            edit={(part) => edit(model.row, part)}
            remove={() => change({ models: draft.models.filter(({ row }) => row !== model.row) })}
          />
        </SettingsFold>
      ))}
      {draft.models.length > shown && (
        <SettingsLine action={<Button variant="ghost" onClick={() => setShown(shown + 100)}>{t('models.more')}</Button>}>
          {t('models.count', { count: draft.models.length })}
        </SettingsLine>
      )}
    </SettingsSection>
  )
}

/**
 * Builds the line beside a model's name from the parts that apply, joined by dots. With 64000
 * entered and 128000 known, it shows 64,000 in English and gives no hint about where the values
 * come from.
 */
function summary(model: DraftModel, known: CustomModelCapabilities | undefined, t: Translator, language: Language): string {
  // An empty field gives 0 and text that is no number gives NaN; both are falsy and fall through
  // to the known value.
  const context = Number(model.contextWindow) || known?.contextWindow
  // One entered value is enough to drop the remark about guessed or unknown capabilities. Images
  // and reasoning are compared with undefined because false is a choice too.
  const isOwn = model.contextWindow !== '' || model.maxTokens !== '' || model.images !== undefined || model.reasoning !== undefined
  const source = known?.inferredFrom
  // Entered booleans are joined with ??, so a chosen "no" hides the ability even if the lookup
  // reports it. Parts that don't apply are falsy and are filtered out before joining.
  return [
    context && t('models.contextWindow', { count: context.toLocaleString(language) }),
    (model.images ?? known?.input.includes('image')) && t('models.images'),
    (model.reasoning ?? known?.reasoning) && t('models.reasoning'),
    !isOwn && known && (source ? t('models.custom.guessed', { source: source.id }) : t('models.custom.unknownModel')),
  ].filter(Boolean).join(' · ')
}

interface ModelLimitsProps {
  model: DraftModel
  /**
   * Undefined until the lookup has answered for this id; the limit fields then have no
   * placeholder.
   */
  known: CustomModelCapabilities | undefined
  edit: (part: Partial<DraftModel>) => void
  remove: () => void
}

/** What the model can do where the person knows better than the application. */
function ModelLimits({ model, known, edit, remove }: ModelLimitsProps) {
  const { t } = useTexts()
  // The names double as keys of DraftModel, which is why the list is const: model[name] and edit
  // depend on the literal types.
  const abilities = [
    { name: 'images', label: t('models.custom.readsImages') },
    { name: 'reasoning', label: t('models.custom.thinks') },
  ] as const
  const choices = [
    { value: 'auto', label: t('models.custom.automatic') },
    { value: 'yes', label: t('models.custom.yes') },
    { value: 'no', label: t('models.custom.no') },
  ] as const
  return (
    <div className={styles['form']}>
      <div className={styles['pair']}>
        <TextField label={t('models.custom.contextLimit')} inputMode="numeric" placeholder={known?.contextWindow.toString()} value={model.contextWindow} onChange={(event) => edit({ contextWindow: event.target.value })} />
        <TextField label={t('models.custom.writeLimit')} inputMode="numeric" placeholder={known?.maxTokens.toString()} value={model.maxTokens} onChange={(event) => edit({ maxTokens: event.target.value })} />
        {abilities.map(({ name, label }) => {
          // Three states in one optional boolean: undefined shows as auto, true as yes and false
          // as no. Choosing auto writes undefined back, and the ability is then left out of the
          // saved model.
          const value = model[name]
          return (
            <div key={name} className={styles['group']}>
              <span aria-hidden className={styles['label']}>{label}</span>
              <SegmentedControl
                label={label}
                options={choices}
                value={value === undefined ? 'auto' : value ? 'yes' : 'no'}
                onValueChange={(chosen) => edit({ [name]: chosen === 'auto' ? undefined : chosen === 'yes' })}
              />
            </div>
          )
        })}
      </div>
      <div className={styles['actions']}>
        <Button variant="ghost" onClick={remove}>{t('models.custom.removeModel')}</Button>
      </div>
    </div>
  )
}
