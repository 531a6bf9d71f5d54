/*
 * Draws the proxy's switch, address field, test button and the lines below them from what
 * `useNetworkProxy` returns, and keeps no state of its own. Typing goes to `type`, leaving the
 * field or submitting the form goes to `commit`, and the switch and the button for the saved
 * account go through `change`. The result line takes both its tone and its role from `result.ok`,
 * so a failed test is announced as an alert.
 */
import { useSettings } from '../base/settings.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { Switch } from '../kit/Switch.tsx'
import { TextField } from '../kit/TextField.tsx'
import styles from './ProxyRows.module.css'
import { useNetworkProxy } from './useNetworkProxy.ts'

/** Through which proxy everything leaves the computer, and whether that works. */
export function ProxyRows() {
  const { t } = useSettings()
  // `config` is undefined until it was read: the switch then shows off, and `ready` keeps the
  // controls disabled. The test button also needs the stored config to be enabled, not just an
  // address in the field.
  const { config, address, isSuggested, error, busy, result, ready, type, commit, change, test } = useNetworkProxy()
  return (
    <>
      <SettingsRow label={t('network.enabled')} note={t('network.short')}>
        <Switch label={t('network.enabled')} checked={config?.enabled ?? false} disabled={!ready} onCheckedChange={(enabled) => void change({ enabled })} />
      </SettingsRow>
      <SettingsRow stacked label={t('network.address')} info={t('network.note')}>
        <form
          noValidate
          className={styles['address']}
          onSubmit={(event) => {
            // Without this, Enter would make the browser send the form and load the page anew.
            event.preventDefault()
            // Enter saves just as leaving the field does. When the save went through, the blur
            // that follows does nothing, since no typed text is held any more.
            void commit()
          }}
        >
          <TextField
            label={t('network.address')}
            hideLabel
            placeholder={t('network.placeholder')}
            autoComplete="off"
            autoCapitalize="off"
            spellCheck={false}
            maxLength={2048}
            value={address}
            disabled={!ready}
            {...(error && { error: t(error) })}
            onChange={({ target }) => type(target.value)}
            onBlur={() => void commit()}
          />
          <Button variant="secondary" loading={busy === 'testing'} disabled={!ready || !config?.enabled} onClick={() => void test()}>
            {t('network.test')}
          </Button>
        </form>
      </SettingsRow>
      {isSuggested && <SettingsLine tone="ok" role="status">{t('network.systemSuggested')}</SettingsLine>}
      {config?.hasCredentials && (
        <SettingsLine action={<Button variant="ghost" disabled={!ready} onClick={() => void change({ clearCredentials: true })}>{t('network.clearAccount')}</Button>}>
          {t('network.savedAccount')}
        </SettingsLine>
      )}
      {result && (
        <SettingsLine tone={result.ok ? 'ok' : 'danger'} role={result.ok ? 'status' : 'alert'}>
          {`${t(`network.${result.reason}`, { address: result.address ?? t('network.unknown') })} ${t('network.localBypass')}`}
        </SettingsLine>
      )}
    </>
  )
}
