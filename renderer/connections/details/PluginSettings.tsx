/*
 * Renders an editable form for a package's settings and saves it through an RPC call. Edits sit in
 * local state as a full copy of the values, marked with the revision they were based on, and fall
 * out of use once another revision arrives. Visibility, missing values and changes are all worked
 * out from that copy on each render. A successful save hands the resulting operation ids to the
 * caller.
 */
import { type FormEvent, useId, useState } from 'react'

import { type ImportConfig, missingPluginConfigValue, pluginConfigFieldVisible } from '#contract/plugins/configField.ts'
import { CONFIRMED_MS } from '#contract/connectors/methods.ts'
import type { PluginSettingsMethods } from '#contract/plugins/methods.ts'
import type { Result } from '#contract/rpc/tables.ts'

import { Button } from '../../kit/Button.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { useT } from '../../kit/texts.ts'
import { PluginSettingField } from '../basics/PluginSettingField.tsx'
import { useConnectorAction } from '../basics/useConnectorAction.ts'
import styles from './details.module.css'

export interface PluginSettingsProps {
  settings: Result<typeof PluginSettingsMethods, 'plugins.settings'>
  disabled: boolean
  changed: () => void
  /** Called with the restarts that apply them. */
  saved: (operationIds: readonly string[]) => void
}

/** The settings of an installed package. Hidden ones keep what they hold, but are not sent. */
export function PluginSettings({ settings, disabled, changed, saved }: PluginSettingsProps) {
  const t = useT()
  const idPrefix = useId()
  const { installationId, revision, fields, values } = settings
  const { run, busy, error } = useConnectorAction(changed)
  const [edit, setEdit] = useState<{ revision: number; values: ImportConfig }>()
  const [wasSaved, setWasSaved] = useState(false)
  // An edit counts only for the revision it began from. One made at revision 4 is ignored once the
  // settings arrive with revision 5, and the form shows the new values.
  const shown = edit?.revision === revision ? edit.values : values
  // Judged by the edited values, so changing one field can reveal or hide another before saving.
  // Hidden fields count neither as changed nor as missing.
  const visible = fields.filter((field) => pluginConfigFieldVisible(field, fields, shown))
  const isDirty = visible.some(({ key }) => shown[key] !== values[key])
  const isMissing = visible.some(({ key, required }) => required && missingPluginConfigValue(shown[key]))

  const save = async (event: FormEvent): Promise<void> => {
    event.preventDefault()
    if (!isDirty || isMissing || busy || disabled) return
    // Leaves out visible fields without a value instead of sending them as undefined.
    const config = Object.fromEntries(visible.flatMap(({ key }) => (shown[key] === undefined ? [] : [[key, shown[key]]])))
    // Sends the revision that the edits rest on, so the receiver can tell whether the settings
    // have moved on since.
    const answer = await run((peer, signal) => peer.call('plugins.updateSettings', { installationId, expectedRevision: revision, config }, { signal }), CONFIRMED_MS)
    // Without an answer the edit stays in place, and the error from the action hook is shown under
    // the fields.
    if (!answer) return
    setWasSaved(true)
    saved(answer.operationIds)
  }
  return (
    <form noValidate className={styles['form']} onSubmit={(event) => void save(event)}>
      {fields.map((field) => (
        <PluginSettingField
          key={field.key}
          field={field}
          fields={fields}
          config={shown}
          idPrefix={idPrefix}
          showFullPath
          disabled={disabled || busy}
          setValue={(key, value) => {
            // A new change withdraws the saved message, which would otherwise return if the change
            // were undone.
            setWasSaved(false)
            setEdit({ revision, values: { ...shown, [key]: value } })
          }}
        />
      ))}
      {error && <SettingsLine role="alert" tone="danger">{t(error)}</SettingsLine>}
      {!error && (isDirty ? isMissing : wasSaved) && <SettingsLine role="status">{t(isDirty ? 'connections.drawer.settingsRequired' : 'connections.drawer.settingsSaved')}</SettingsLine>}
      {isDirty && (
        <div className={styles['steps']}>
          <Button variant="secondary" disabled={busy} onClick={() => setEdit(undefined)}>{t('connections.drawer.settingsUndo')}</Button>
          <Button type="submit" loading={busy} disabled={disabled || isMissing}>{t('connections.drawer.save')}</Button>
        </div>
      )}
      <p className={styles['note']}>{t('connections.drawer.settingsEditNote')}</p>
    </form>
  )
}
