/*
 * Shows one line on why a chosen model can't answer, with a button to its provider where that can
 * help.
 */
import type { ModelPreference } from '#contract/providers/modelReference.ts'
import type { Provider } from '#contract/providers/provider.ts'

import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { useT } from '../kit/texts.ts'
import type { HealthProblem } from './useModelHealth.ts'

export interface HealthLineProps {
  model: ModelPreference
  reason: HealthProblem
  providers: readonly Provider[]
  open: (provider: string) => void
}

/** Why a chosen model can't answer, and the way to where that is mended. */
export function HealthLine({ model: { provider }, reason, providers, open }: HealthLineProps) {
  const t = useT()
  // Undefined when the catalog no longer lists the provider; its id then stands in for the name
  // and there is no button.
  const known = providers.find(({ id }) => id === provider)
  // A model that was not found gets no button either, as neither a new key nor a connection would
  // bring it back.
  const mend = known && reason !== 'model_not_found' && (
    <Button variant="ghost" onClick={() => open(provider)}>{t(reason === 'auth_failed' ? 'models.health.mendKey' : 'models.health.connect')}</Button>
  )
  return <SettingsLine tone="danger" role="alert" action={mend}>{t(`models.health.${reason}`, { name: known?.name ?? provider })}</SettingsLine>
}
