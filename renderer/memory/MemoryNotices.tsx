/*
 * Two status lines about the automatic upkeep of memories. One turns the reason of an issue into a
 * text with at most one button; the other names the provider that was meant to do the work and the
 * model that did it.
 */
import { memoryFailureNeedsSettings } from '#contract/memory/failureReason.ts'
import type { MemoryMaintenanceStatus, MemoryModelFallback } from '#contract/memory/maintenance.ts'

import { useNavigation } from '../base/navigation.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { useT } from '../kit/texts.ts'
import { useOpenMemoryBudget } from './useOpenMemory.ts'

/** Why nothing new is remembered by itself, with what helps. */
export function MemoryMaintenanceNotice({ issue: { reason, count, task } }: { issue: NonNullable<MemoryMaintenanceStatus['issue']> }) {
  const t = useT()
  const { openSettings } = useNavigation()
  const openBudget = useOpenMemoryBudget()
  // A spent budget has its own text and leads to the budget. For other reasons
  // `memoryFailureNeedsSettings` decides whether a button to the model settings appears.
  const isSpent = reason === 'budget_exhausted'
  // Other reasons are translated first and then put into the sentence that belongs to the task.
  return (
    <SettingsLine
      tone="warn"
      role="status"
      action={
        isSpent ? <Button variant="pill" onClick={openBudget}>{t('memorySettings.maintenance.raiseLimit')}</Button>
        : memoryFailureNeedsSettings(reason) && <Button variant="pill" onClick={() => openSettings('models')}>{t('workspace.backgroundTaskModels')}</Button>
      }
    >
      {isSpent ? t('memorySettings.maintenance.spent') : t(`memorySettings.maintenance.${task}`, { count, reason: t(`memorySettings.maintenance.${reason}`) })}
    </SettingsLine>
  )
}

/** Another model did the work than the one that was meant to. */
export function MemoryFallbackNotice({ fallback: { from, to }, partial = false }: { fallback: MemoryModelFallback; partial?: boolean }) {
  const t = useT()
  // Two provider ids share one display name; others are shown by their id.
  const provider = from.provider === 'openai-chatgpt' || from.provider === 'chatgpt-codex' ? 'ChatGPT' : from.provider
  return <SettingsLine role="status">{t(partial ? 'memorySettings.maintenance.fallbackPartial' : 'memorySettings.maintenance.fallback', { provider, model: to.id })}</SettingsLine>
}
