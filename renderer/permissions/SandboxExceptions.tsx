/*
 * Lists the exceptions from the sandbox that it is given, with a button on each row that takes the
 * exception back. The rows don't work out how to undo themselves: each exception carries a
 * removal, the settings change that deletes it, and this is passed on to change as it is. The list
 * itself is a prop, so a row goes away when the parent passes a new list.
 */
import { useRef } from 'react'

import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { messageDateTime } from '../common/timeLabels.ts'
import { useSettingsChange } from '../common/useSettingsChange.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import styles from './Grants.module.css'
import type { SandboxException } from './sandboxExceptions.ts'

/** What isolated programs may do all the same, each with a way to take it back. */
export function SandboxExceptions({ exceptions }: { exceptions: readonly SandboxException[] }) {
  const { peer } = useRpc()
  const { language, t } = useSettings()
  const { change, failed } = useSettingsChange()
  // Points at the wrapper, whose tabIndex of -1 lets code focus it while the Tab key passes it by.
  const list = useRef<HTMLDivElement>(null)
  const remove = async ({ removal }: SandboxException): Promise<void> => {
    // After a stored removal the pressed button goes away with its row, so the wrapper takes the
    // focus, without scrolling the page. After a failure the focus stays put and the alert below
    // appears.
    if (await change(removal)) list.current?.focus({ preventScroll: true })
  }
  return (
    <div ref={list} tabIndex={-1} className={styles['grants']}>
      <SettingsSection title={t('permissions.sandboxRemembered')}>
        {exceptions.map((exception) => (
          <SettingsRow
            key={exception.key}
            icon="shield"
            tone="orange"
            label={<span className={styles['title']}>{exception.title}</span>}
            note={[t(`permissions.sandboxException.${exception.kind}`, { program: exception.program }), exception.folder, messageDateTime(new Date(exception.createdAt), language)].join(' · ')}
          >
            <Button variant="ghost" aria-label={t('permissions.revokeNamed', { name: exception.title })} disabled={!peer} onClick={() => void remove(exception)}>
              {t('permissions.revoke')}
            </Button>
          </SettingsRow>
        ))}
        {exceptions.length === 0 && <SettingsLine>{t('permissions.sandboxRememberedNone')}</SettingsLine>}
        {failed && <SettingsLine tone="danger" role="alert">{t('settings.notSaved')}</SettingsLine>}
      </SettingsSection>
    </div>
  )
}
