/*
 * Shows the options for automatic tidying in a fold: two switches and two dollar amounts from 0 to
 * 100. The values come from the shared settings, with defaults until those are loaded, and each
 * edit is saved as a patch of one setting. Saving an amount also tells the parent, which the
 * switches do not. A new budgetFocus opens the fold and moves the focus to the daily limit once
 * that field can be used.
 */
import { useEffect, useRef, useState } from 'react'

import type { MemoryMaintenanceStatus } from '#contract/memory/maintenance.ts'

import { useSettings } from '../../base/settings.ts'
import { NumberRow } from '../../common/NumberRow.tsx'
import { useSettingsChange } from '../../common/useSettingsChange.ts'
import { SettingsFold } from '../../kit/settings/SettingsFold.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { Switch } from '../../kit/Switch.tsx'

export interface MemoryDreamSettingsProps {
  /**
   * While it is missing, the note under the daily limit is empty.
   */
  dailyUsage: MemoryMaintenanceStatus['dailyUsage']
  /** Leads to the day's limit; another one does so again. */
  budgetFocus: string | undefined
  disabled: boolean
  onBudgetSaved: () => void
}

/**
 * 0.5 becomes $0.50, and 0.004 becomes $0.00.
 */
const dollars = (amount: number): string => `$${amount.toFixed(2)}`

/** When memories are tidied up by themselves, and what that may cost. */
export function MemoryDreamSettings({ dailyUsage, budgetFocus, disabled, onBudgetSaved }: MemoryDreamSettingsProps) {
  const { settings, t } = useSettings()
  const { failed, change } = useSettingsChange()
  // Needed for the first render, where the comparison below finds no difference and so would not
  // open the fold.
  const [open, setOpen] = useState(budgetFocus !== undefined)
  const [asked, setAsked] = useState(budgetFocus)
  // Compared while rendering, so the fold is open in the same pass. Since the value is remembered,
  // a fold closed by hand stays closed until another value comes.
  if (budgetFocus !== asked) {
    setAsked(budgetFocus)
    setOpen(true)
  }
  const limitRow = useRef<HTMLDivElement>(null)
  // A disabled input takes no focus, so the wish has to wait until the fold is open, the controls
  // are enabled and the settings are there.
  const isReady = open && !disabled && settings !== undefined
  useEffect(() => {
    // The wrapper holds the daily limit alone, so the first input found cannot be that of the
    // other amount.
    if (budgetFocus !== undefined && isReady) limitRow.current?.querySelector('input')?.focus()
  }, [budgetFocus, isReady])

  // Only a missing value falls back to 0.5; a limit of 0 is kept. Field and note share it: with
  // 0.12 used and nothing set, the note gets $0.12 and $0.50.
  const limit = settings?.memoryExtractionDailyCostUsd ?? 0.5
  // The row gets the outcome back, and the parent hears of it only if the amount was really saved.
  const saveBudget = async (patch: Parameters<typeof change>[0]): Promise<boolean> => {
    const saved = await change(patch)
    if (saved) onBudgetSaved()
    return saved
  }
  return (
    <SettingsFold title={t('memorySettings.dream.options')} open={open} onOpenChange={setOpen}>
      <SettingsRow label={t('memorySettings.dream.automatic')} note={t('memorySettings.dream.automaticNote')}>
        <Switch
          label={t('memorySettings.dream.automatic')}
          checked={settings?.memoryDreamEnabled ?? false}
          disabled={disabled}
          onCheckedChange={(memoryDreamEnabled) => void change({ memoryDreamEnabled })}
        />
      </SettingsRow>
      <SettingsRow label={t('memorySettings.dream.localOnly')} note={t('memorySettings.dream.localOnlyNote')}>
        <Switch
          label={t('memorySettings.dream.localOnly')}
          checked={settings?.memoryDreamLocalOnly ?? false}
          disabled={disabled}
          onCheckedChange={(memoryDreamLocalOnly) => void change({ memoryDreamLocalOnly })}
        />
      </SettingsRow>
      {failed && <SettingsLine tone="danger" role="alert">{t('settings.notSaved')}</SettingsLine>}
      <NumberRow
        fractions
        label={t('memorySettings.dream.budget')}
        note={t('memorySettings.dream.budgetNote')}
        unit="$"
        value={settings?.memoryDreamCostUsd ?? 0.05}
        min={0}
        max={100}
        disabled={disabled}
        save={(memoryDreamCostUsd) => saveBudget({ memoryDreamCostUsd })}
      />
      <div ref={limitRow}>
        <NumberRow
          fractions
          label={t('memorySettings.dream.dailyLimit')}
          note={dailyUsage ? t('memorySettings.dream.dailyUsage', { used: dollars(dailyUsage.costUsd), limit: dollars(limit) }) : ''}
          unit="$"
          value={limit}
          min={0}
          max={100}
          disabled={disabled}
          save={(memoryExtractionDailyCostUsd) => saveBudget({ memoryExtractionDailyCostUsd })}
        />
      </div>
    </SettingsFold>
  )
}
