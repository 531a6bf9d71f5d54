import type { TextKey } from '#contract/text/dictionary.ts'

import { Button } from '../../kit/Button.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { useT } from '../../kit/texts.ts'

export interface ConnectorFeedbackProps {
  loading?: boolean
  error: TextKey | undefined
  retry: () => void
}

/** How a reading or a change goes. */
export function ConnectorFeedback({ loading = false, error, retry }: ConnectorFeedbackProps) {
  const t = useT()
  if (loading) return <SettingsLine role="status">{t('common.loading')}</SettingsLine>
  if (!error) return null
  const isNote = error === 'connectors.nativeConfirmationWaiting'
  return (
    <SettingsLine
      role={isNote ? 'status' : 'alert'}
      tone={isNote ? undefined : 'danger'}
      action={<Button variant="secondary" onClick={retry}>{t('common.retry')}</Button>}
    >
      {t(error)}
    </SettingsLine>
  )
}
