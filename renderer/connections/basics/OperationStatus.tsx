/*
 * Turns one followed operation into a status line: nothing without a row, a warning with a button
 * to ask again once the row was given up, and otherwise state, phase and failure joined by dots.
 */
import { Button } from '../../kit/Button.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { useT } from '../../kit/texts.ts'
import { connectionFailureCode, operationPending, type OperationRow } from './useConnectorOperations.ts'

export interface OperationStatusProps {
  row: OperationRow | undefined
  check: () => void
  /** The connection signs in as the system does. */
  systemAuth?: boolean
}

/** How far an operation is. */
export function OperationStatus({ row, check, systemAuth = false }: OperationStatusProps) {
  const t = useT()
  if (!row) return null
  const { operation, unknown } = row
  if (unknown) {
    return (
      <SettingsLine role="status" tone="danger" action={<Button variant="secondary" onClick={check}>{t('connectors.checkOperation')}</Button>}>
        {t('connectors.operationUnknown')}
      </SettingsLine>
    )
  }
  // A row that is tracked but was not read yet has no operation, so it shows as pending without
  // phase or failure.
  const { state = 'pending', phase, failureCode } = operation ?? {}
  // The phase is told only while the operation is pending; parts that are empty drop out before
  // the joining.
  const parts = [
    t(`connectors.operation.${state}`),
    phase && operationPending(row) && t(`connectors.phase.${phase}`),
    failureCode && t(`connectors.failure.${connectionFailureCode(failureCode, systemAuth)}`),
  ]
  return <SettingsLine role="status" tone={state === 'error' ? 'danger' : undefined}>{parts.filter(Boolean).join(' · ')}</SettingsLine>
}
