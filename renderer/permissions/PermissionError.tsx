/*
 * Shows an alert while the permission state carries an error, and nothing otherwise. Its button
 * calls that state's refresh; it doesn't itself send a failed change again.
 */
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { useT } from '../kit/texts.ts'
import type { PermissionState } from './usePermissions.ts'

/** The latest reading or change of permissions failed. */
export function PermissionError({ state: { error, refresh } }: { state: PermissionState }) {
  const t = useT()
  if (!error) return null
  return (
    <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={refresh}>{t('common.retry')}</Button>}>
      {t('permissions.error')}
    </SettingsLine>
  )
}
