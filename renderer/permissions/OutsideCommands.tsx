/*
 * Shows two lists of commands that run outside the sandbox and saves edits to them as settings.
 * The first is a text field whose lines are checked against the contract's schema; the second has
 * a row for each remembered entry with a button to revoke it. Both save through the same change
 * function, so one failure line below serves them both.
 */
import { OutsideCommandPatternsSchema } from '#contract/settings/sandboxExceptions.ts'

import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { directRunPermissionStatusKey } from '../common/permissionText.ts'
import { messageDateTime } from '../common/timeLabels.ts'
import { useSettingsChange } from '../common/useSettingsChange.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import styles from './Grants.module.css'
import { LinesField } from './LinesField.tsx'

/** Which commands run without isolation: those that the person lists, and those that were allowed when a Bot asked. */
export function OutsideCommands() {
  const { peer } = useRpc()
  const { settings, language, t } = useSettings()
  const { change, failed } = useSettingsChange()
  const { sandboxOutsideCommands: own = [], sandboxAutoOutsideCommands: remembered = [], strictSandbox = false } = settings ?? {}
  return (
    <SettingsSection title={t('permissions.sandboxOutsideCommands')}>
      <SettingsRow stacked label={t('permissions.sandboxOutsideCommands')} note={t('permissions.sandboxOutsideCommandsNote')}>
        <LinesField
          label={t('permissions.sandboxOutsideCommands')}
          placeholder={t('permissions.sandboxOutsidePlaceholder')}
          value={own}
          disabled={!peer || !settings}
          fault={(lines) => (OutsideCommandPatternsSchema.safeParse(lines).success ? undefined : t('permissions.sandboxOutsideCommandsInvalid'))}
          save={(sandboxOutsideCommands) => change({ sandboxOutsideCommands })}
        />
      </SettingsRow>
      {remembered.map((entry) => (
        <SettingsRow
          key={`${entry.createdAt} ${entry.folder} ${entry.pattern}`}
          label={<span className={styles['title']}>{entry.pattern}</span>}
          note={[t(directRunPermissionStatusKey(entry.source, strictSandbox)), entry.folder, messageDateTime(new Date(entry.createdAt), language)].join(' · ')}
        >
          <Button
            variant="ghost"
            aria-label={t('permissions.revokeNamed', { name: entry.pattern })}
            disabled={!peer}
            onClick={() => void change({ sandboxAutoOutsideCommands: remembered.filter((other) => other !== entry) })}
          >
            {t('permissions.revoke')}
          </Button>
        </SettingsRow>
      ))}
      {failed && <SettingsLine tone="danger" role="alert">{t('settings.notSaved')}</SettingsLine>}
    </SettingsSection>
  )
}
