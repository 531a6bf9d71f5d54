/*
 * Draws the input for one plugin setting and hands changes to the caller's setValue, so the values
 * themselves live in the config given from outside. PluginSettingField chooses the control in a
 * fixed order: nothing if hidden, then switch, path, list of options, secret, and last plain text
 * or number. Paths go to PathField, which asks the peer for a picker and keeps only the state of
 * that request, while readablePathName shortens what is displayed.
 */
import { useState } from 'react'

import { type ImportConfig, type PluginConfigField, pluginConfigFieldVisible } from '#contract/plugins/configField.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useRpc } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { AppSelect } from '../../kit/combobox/AppSelect.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { Switch } from '../../kit/Switch.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useTexts } from '../../kit/texts.ts'
import { connectorError } from './connectorError.ts'
import { localText } from './localText.ts'
import { SecretInput } from './SecretInput.tsx'
import styles from './basics.module.css'

type Value = ImportConfig[string]

export interface PluginSettingFieldProps {
  field: PluginConfigField
  fields: readonly PluginConfigField[]
  config: ImportConfig
  idPrefix: string
  disabled: boolean
  /** Paths can be typed, too. */
  showFullPath?: boolean
  setValue: (key: string, value: Value) => void
}

/** One setting of a package, in the control that its kind asks for. */
export function PluginSettingField(props: PluginSettingFieldProps) {
  const { field, fields, config, idPrefix, disabled, setValue } = props
  const { t, language } = useTexts()
  if (!pluginConfigFieldVisible(field, fields, config)) return null
  const { key, type, title, description, sensitive, required, options } = field
  const value = config[key]
  const label = localText(title, language)
  // A description that only repeats the key tells nothing, so a general sentence takes its place,
  // one for secrets and one for other settings.
  const told = description && description !== key ? localText(description, language) : t(sensitive ? 'connectors.generatedSecret' : 'connectors.generatedSetting')
  if (type === 'boolean') {
    return (
      <SettingsRow label={label} note={told}>
        <Switch label={label} checked={value === true} disabled={disabled} onCheckedChange={(next) => setValue(key, next)} />
      </SettingsRow>
    )
  }
  // Options win over the path kind: a file setting that lists options falls through to the select
  // below.
  if ((type === 'directory' || type === 'file') && !options) return <PathField {...props} type={type} label={label} help={told} />
  if (options) {
    return (
      <AppSelect
        label={label}
        value={value === undefined ? '' : String(value)}
        options={options.map((option) => ({ value: String(option.value), label: localText(option.label, language) }))}
        disabled={disabled}
        change={(text) => {
          // The select works with strings, so the text is matched back to its option and the
          // option's own value is stored: the number 5 stays 5 and does not become "5".
          const chosen = options.find((option) => String(option.value) === text)
          if (chosen) setValue(key, chosen.value)
        }}
      />
    )
  }
  const shared = { id: `${idPrefix}-${key}`, label, required, disabled, value: value === undefined ? '' : String(value) }
  if (sensitive) return <SecretInput {...shared} description={told} onValueChange={(text) => setValue(key, text)} />
  // An emptied number field stores the empty text, because Number('') would turn it into 0; "12"
  // is stored as the number 12.
  return (
    <TextField
      {...shared}
      description={told}
      type={type === 'number' ? 'number' : 'text'}
      spellCheck={false}
      autoComplete="off"
      onChange={({ target }) => setValue(key, type === 'number' && target.value !== '' ? Number(target.value) : target.value)}
    />
  )
}

/**
 * The keys of this table also define which kinds PathField accepts, so a further kind needs its
 * three texts here.
 */
const texts = {
  directory: { none: 'connections.drawer.noFolderChosen', choose: 'connections.drawer.chooseFolder', change: 'connections.drawer.changeFolder' },
  file: { none: 'connections.drawer.noFileChosen', choose: 'connections.drawer.chooseFile', change: 'connections.drawer.changeFile' },
} as const

interface PathFieldProps extends PluginSettingFieldProps {
  type: keyof typeof texts
  label: string
  help: string
}

/** A path comes from the system's own dialog, and is typed only where there is none or where that was asked for. */
function PathField({ field: { key, sensitive, required }, config, idPrefix, disabled, showFullPath = false, setValue, type, label, help }: PathFieldProps) {
  const { t } = useTexts()
  const { peer } = useRpc()
  const [picking, setPicking] = useState(false)
  // Assumed until a call says otherwise. Once false it stays so while the component is mounted,
  // and the pick button is gone.
  const [hasPicker, setHasPicker] = useState(true)
  const [failure, setFailure] = useState<TextKey>()
  const value = String(config[key] ?? '')
  // A sensitive path can be typed only when there is no picker, even if full paths were asked for.
  const isTyped = !hasPicker || (showFullPath && !sensitive)
  // Serves typing and clearing; both also take away the error that an earlier pick left.
  const store = (path: string): void => {
    setFailure(undefined)
    setValue(key, path)
  }
  const pick = async (): Promise<void> => {
    if (!peer || disabled || picking) return
    setPicking(true)
    setFailure(undefined)
    try {
      const { path } = await peer.call('plugins.pickSettingPath', { kind: type })
      // A null path leaves the setting as it was, so an earlier choice is kept.
      if (path !== null) setValue(key, path)
    } catch (error) {
      // A missing picker is not shown as an error: the field opens for typing and its description
      // changes.
      if (error instanceof RpcError && error.code === RpcErrorCodes.unsupported) setHasPicker(false)
      else setFailure(connectorError(error))
    } finally {
      // Runs after success and failure alike; otherwise the button would go on loading and the
      // check above would block further picks.
      setPicking(false)
    }
  }
  // This is for display and may differ from the stored path: dots for a sensitive one, the last
  // name for a picked one, so /home/ada/notes shows as notes. Both short forms occur only while
  // the field is read-only, since an edit would otherwise store them as the path.
  const shown = sensitive && value && hasPicker ? '••••••' : isTyped ? value : readablePathName(value)
  return (
    <div className={styles['path']}>
      <TextField
        id={`${idPrefix}-${key}`}
        label={label}
        description={hasPicker ? help : t('connections.drawer.pickerUnavailable')}
        {...(failure && { error: t(failure) })}
        placeholder={t(texts[type].none)}
        type={sensitive && !hasPicker ? 'password' : 'text'}
        autoComplete={sensitive ? 'new-password' : 'off'}
        spellCheck={false}
        required={required}
        disabled={disabled}
        readOnly={!isTyped}
        value={shown}
        onChange={({ target }) => store(target.value)}
      />
      <div className={styles['pick']}>
        {hasPicker && <Button variant="secondary" loading={picking} disabled={disabled || !peer} onClick={() => void pick()}>{t(value ? texts[type].change : texts[type].choose)}</Button>}
        {!required && value && <Button variant="ghost" disabled={disabled || picking} onClick={() => store('')}>{t('connections.drawer.clearPath')}</Button>}
      </div>
    </div>
  )
}

/** The last name of a path; of a whole disk, all of it. */
function readablePathName(path: string): string {
  const whole = path.trim()
  const rest = whole.replace(/[/\\]+$/, '')
  // For "/" the rest is empty and for "C:\" it is "C:"; both match, so the trimmed input comes
  // back whole. "C:\work\notes\" has lost its last separator by now and gives "notes".
  return /^(?:[A-Za-z]:)?$/.test(rest) ? whole : (rest.split(/[/\\]/).at(-1) ?? whole)
}
