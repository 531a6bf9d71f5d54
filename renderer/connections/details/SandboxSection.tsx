/*
 * Shows the switch that lets a server run outside the sandbox, with a warning suited to its state.
 * The connector says whether it is on, while the diagnostics say whether it is supported,
 * suggested or in need of a new confirmation. Changes go out through toggle, and the switch
 * follows the connector it is given.
 */
import type { Connector } from '#contract/connectors/connector.ts'
import type { ConnectorDiagnostics } from '#contract/connectors/diagnostics.ts'

import { Button } from '../../kit/Button.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { Switch } from '../../kit/Switch.tsx'
import { useT } from '../../kit/texts.ts'

export interface SandboxSectionProps {
  connector: Connector
  diagnostics: ConnectorDiagnostics
  disabled: boolean
  toggle: (outside: boolean) => void
}

/** Lets a server run as the person, where that can be offered at all. */
export function SandboxSection({ connector, diagnostics, disabled, toggle }: SandboxSectionProps) {
  const t = useT()
  const { needsReconfirm, suggestion } = diagnostics
  const { outsideSandbox: isOutside } = connector
  // Hides the whole section, switch included, whatever the connector's own setting says.
  if (diagnostics.outsideSandbox === 'unsupported') return null
  // The suggestion appears only while the switch is off, and the warning only while it is on.
  // Reconfirming sends true again although the switch is already on, since the consent is renewed
  // and not the position.
  return (
    <SettingsSection title={t('connectors.outsideSandbox.title')}>
      <SettingsRow icon="shield" tone="orange" label={t('connectors.outsideSandbox.switch')} note={t('connectors.outsideSandbox.note')}>
        <Switch label={t('connectors.outsideSandbox.switch')} checked={isOutside} disabled={disabled} onCheckedChange={toggle} />
      </SettingsRow>
      {suggestion && !isOutside && <SettingsLine tone="warn">{t(`connectors.outsideSandbox.suggest.${suggestion}`)}</SettingsLine>}
      {isOutside && (
        <SettingsLine
          tone="warn"
          action={needsReconfirm && <Button variant="secondary" disabled={disabled} onClick={() => toggle(true)}>{t('connectors.recovery.reconfirm')}</Button>}
        >
          {t(needsReconfirm ? 'connectors.outsideSandbox.reconfirm' : 'connectors.outsideSandbox.on')}
        </SettingsLine>
      )}
    </SettingsSection>
  )
}
