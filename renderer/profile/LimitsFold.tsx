/*
 * Draws a fold of execution limits that a caller reads and stores, so it holds no limits itself.
 * Each edit goes out through `save` as a partial change. Number rows hand the promise from `save`
 * to `NumberRow`, whereas the cost switch and the defaults button go through `change`, which shows
 * a shared failure line. While `limits` is missing, the defaults are displayed with the controls
 * for changing them disabled.
 */
import { useState } from 'react'

import { DEFAULT_EXECUTION_LIMITS, type ExecutionLimits, MAX_COST_USD } from '#contract/execution/limits.ts'

import { NumberRow } from '../common/NumberRow.tsx'
import { Button } from '../kit/Button.tsx'
import { SettingsFold } from '../kit/settings/SettingsFold.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { Switch } from '../kit/Switch.tsx'
import { useT } from '../kit/texts.ts'

/**
 * Each entry becomes one whole-number row with these inclusive bounds. `as const` keeps the names
 * literal, so they can build text keys and index the limits, while `satisfies` rejects a name that
 * isn't a limit.
 */
const counts = [
  { name: 'toolCalls', min: 1, max: 10_000 },
  { name: 'modelRequests', min: 1, max: 1_000 },
  { name: 'tokens', min: 1_000, max: 100_000_000 },
  { name: 'childTasks', min: 0, max: 100 },
  { name: 'childConcurrency', min: 1, max: 8 },
  { name: 'childDepth', min: 0, max: 4 },
] as const satisfies readonly { name: keyof ExecutionLimits; min: number; max: number }[]

export interface LimitsFoldProps {
  /** Whom the limits are for. */
  summary: string
  /** Missing until they are read. */
  limits: ExecutionLimits | undefined
  /**
   * Independent of `limits`: a later read can fail while earlier limits are still known, and then
   * both are shown.
   */
  failed: boolean
  reload: () => void
  /** True when the change was stored. */
  save: (change: Partial<ExecutionLimits>) => Promise<boolean>
}

/** How far Bots may go before they stop and ask. */
export function LimitsFold({ summary, limits: known, failed, reload, save }: LimitsFoldProps) {
  const t = useT()
  // The defaults only fill the rows until the real limits arrive. `disabled` must follow `known`
  // and not `limits`, which is never missing.
  const limits = known ?? DEFAULT_EXECUTION_LIMITS
  const disabled = !known
  const [notSaved, setNotSaved] = useState(false)
  /** For what has no field to say what went wrong. */
  const change = async (part: Partial<ExecutionLimits>): Promise<void> => {
    // Takes an older failure message away while the new save is still running.
    setNotSaved(false)
    setNotSaved(!(await save(part)))
  }
  // Active time is stored in seconds and edited in minutes: 90 shows as 1.5, and entering 0.5
  // stores 30. Rounding keeps the stored seconds whole. For the cost, null means no cap: switching
  // the cap off stores null and removes the amount row, and switching it on stores the default
  // amount.
  return (
    <SettingsFold icon="clock" tone="amber" title={t('execution.limitsTitle')} summary={summary}>
      {failed && (
        <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>
          {t('execution.limitsError')}
        </SettingsLine>
      )}
      <NumberRow
        label={t('execution.limit.activeSeconds')}
        unit={t('settings.minutes')}
        value={limits.activeSeconds / 60}
        min={0.5}
        max={1440}
        fractions
        disabled={disabled}
        save={(minutes) => save({ activeSeconds: Math.round(minutes * 60) })}
      />
      <SettingsRow label={t('execution.limit.costCap')} note={t('execution.priceUnknownHint')}>
        <Switch
          label={t('execution.limit.costCap')}
          checked={limits.costUsd !== null}
          disabled={disabled}
          onCheckedChange={(capped) => void change({ costUsd: capped ? DEFAULT_EXECUTION_LIMITS.costUsd : null })}
        />
      </SettingsRow>
      {limits.costUsd !== null && (
        <NumberRow
          label={t('execution.limit.costUsd')}
          unit="USD"
          value={limits.costUsd}
          min={0.01}
          max={MAX_COST_USD}
          fractions
          disabled={disabled}
          save={(costUsd) => save({ costUsd })}
        />
      )}
      {counts.map(({ name, min, max }) => (
        <NumberRow
          key={name}
          label={t(`execution.limit.${name}`)}
          value={limits[name]}
          min={min}
          max={max}
          disabled={disabled}
          save={(value) => save({ [name]: value })}
        />
      ))}
      <SettingsLine action={<Button variant="ghost" disabled={disabled} onClick={() => void change(DEFAULT_EXECUTION_LIMITS)}>{t('agentWork.defaults')}</Button>} />
      {notSaved && <SettingsLine tone="danger" role="alert">{t('settings.notSaved')}</SettingsLine>}
    </SettingsFold>
  )
}
