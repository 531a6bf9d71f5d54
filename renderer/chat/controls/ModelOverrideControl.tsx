/*
 * Renders a combobox that picks the model for one topic or task and hands the choice to the
 * caller's `save`. The options and the trigger text are derived from `models` and `override`, and
 * the choice itself is not kept here: the shown value moves only when the caller passes a new
 * `override`. Saving goes through `useAction`, whose `busy` disables the box meanwhile and whose
 * error key is shown after it.
 */
import { useMemo } from 'react'

import type { ModelInfo } from '#contract/providers/model.ts'
import type { ModelOverride } from '#contract/providers/modelReference.ts'
import { RpcError } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { modelDisplayName } from '../../common/modelDisplayName.ts'
import { modelKey } from '../../common/modelKey.ts'
import { useAction } from '../../common/useAction.ts'
import { Combobox } from '../../kit/combobox/Combobox.tsx'
import type { ComboboxOption } from '../../kit/combobox/options.ts'
import { useComboboxText } from '../../kit/combobox/useComboboxText.ts'
import { useT } from '../../kit/texts.ts'
import styles from './ModelOverrideControl.module.css'

export interface ModelOverrideControlProps {
  /** Whose model is chosen, which words and looks follow. */
  kind: 'topic' | 'task'
  models: readonly ModelInfo[]
  override?: ModelOverride | undefined
  disabled?: boolean
  /** Takes the choice; null is the default again. */
  save: (override: ModelOverride | null) => Promise<unknown>
}

/**
 * Stands for no override: `choose` saves null for it, provided that no model's key is this same
 * word.
 */
const DEFAULT = 'default'

/** Lets one topic or task run on another model. */
export function ModelOverrideControl({ kind, models, override, disabled = false, save }: ModelOverrideControlProps) {
  const t = useT()
  const texts = useComboboxText()
  const { busy, error, run } = useAction()
  const current = override && modelKey(override)
  const isListed = models.some((model) => modelKey(model) === current)
  // An override that `models` no longer lists has no name to look up, so its bare id is taken.
  const name = override && modelDisplayName(models.find((model) => modelKey(model) === current)?.name ?? override.id)
  const options = useMemo((): ComboboxOption[] => {
    const listed = models.map((model) => ({
      value: modelKey(model), label: modelDisplayName(model.name), secondary: model.provider, keywords: [model.id, model.provider],
    }))
    // The way back to the default is offered only while there is an override to drop.
    if (!override) return listed
    const back = { value: DEFAULT, label: t(kind === 'topic' ? 'chat.topicModel.restore' : 'chat.taskModel.clear') }
    // An unlisted override gets an option of its own, so the current value still has an entry to
    // match. With two listed models that makes four options: the way back, the override, then the
    // two.
    return [back, ...(isListed ? [] : [{ value: modelKey(override), label: override.id }]), ...listed]
  }, [models, override, isListed, kind, t])

  const choose = (value: string): void => {
    const model = models.find((candidate) => modelKey(candidate) === value)
    // Picking the current model again saves nothing, and neither does a key that has left `models`
    // since.
    if (value === current || (!model && value !== DEFAULT)) return
    void run(() => save(model ? { provider: model.provider, id: model.id } : null), problemOf)
  }
  return (
    <span className={styles['control']}>
      <Combobox
        {...texts}
        label={t(kind === 'topic' ? 'chat.topicModel.select' : 'chat.taskModel.select')}
        hideLabel
        variant={kind === 'topic' ? 'subtitle' : 'badge'}
        placeholder={t(kind === 'topic' ? 'chat.topicModel.default' : 'chat.taskModel.select')}
        options={options}
        value={current ?? ''}
        triggerLabel={name}
        disabled={disabled || busy}
        onValueChange={choose}
      />
      {error && <span role="alert" className={styles['error']}>{t(error)}</span>}
    </span>
  )
}

const problems: Readonly<Partial<Record<string, TextKey>>> = {
  model_override_image_input_required: 'chat.topicModel.vision',
  model_override_external_agent: 'chat.topicModel.external',
  model_override_unavailable: 'chat.topicModel.unavailable',
}

/**
 * An unlisted message makes the left side undefined and any other kind of error makes it false, so
 * both end at the general text.
 */
const problemOf = (error: unknown): TextKey => (error instanceof RpcError && problems[error.message]) || 'chat.topicModel.failed'
