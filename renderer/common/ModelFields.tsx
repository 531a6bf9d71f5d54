/*
 * Shows a choice of model and, where the model allows more than one thinking level, a second
 * choice for that. It keeps no state: the owner passes in the model's key and the level, and gets
 * each change back through one callback.
 */
import type { ModelInfo } from '#contract/providers/model.ts'
import type { ThinkingLevel } from '#contract/providers/modelReference.ts'
import type { Provider } from '#contract/providers/provider.ts'

import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { useT } from '../kit/texts.ts'
import { modelKey } from './modelKey.ts'
import { thinkingLevelsOf } from './thinkingLevel.ts'
import { useModelOptions } from './useModelOptions.ts'

export interface ModelFieldsProps {
  models: readonly ModelInfo[]
  providers: readonly Provider[]
  /** The chosen model's key. */
  value: string
  thinking: ThinkingLevel
  disabled?: boolean
  /**
   * Picking a model passes its key alone, so the owner decides what becomes of the level. Picking
   * a level passes the present key along with it.
   */
  change: (key: string, thinking?: ThinkingLevel) => void
}

/** A model, and how long it thinks where it can. */
export function ModelFields({ models, providers, value, thinking, disabled = false, change }: ModelFieldsProps) {
  const t = useT()
  const options = useModelOptions(models, providers, true)
  // The levels depend on the chosen model, found by its key; a single level leaves nothing to
  // choose and is not shown.
  const levels = thinkingLevelsOf(models.find((model) => modelKey(model) === value))
  return (
    <>
      <AppSelect label={t('workspace.model')} value={value} options={options} disabled={disabled || models.length === 0} change={(key) => change(key)} />
      {levels.length > 1 && (
        <SegmentedControl
          label={t('models.thinking')}
          options={levels.map((level) => ({ value: level, label: t(`models.thinking.${level}`) }))}
          value={thinking}
          disabled={disabled}
          onValueChange={(level) => change(value, level)}
        />
      )}
    </>
  )
}
