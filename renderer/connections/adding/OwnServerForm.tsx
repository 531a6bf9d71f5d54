/*
 * Turns a pasted or typed command, address or JSON text into one configuration text and hands it
 * to preview on submit. Each render reduces the two inputs to a single target, whose kind selects
 * the fields: credentials for an address, arguments, variables, folder and sites for a command,
 * neither for JSON. Edits of the target pass through begin, which first resets the values that
 * belonged to the old one. Faults from building the manifest and from the folder picker share one
 * message.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react'

import { CONNECTOR_STARTUP_MAX_SECONDS } from '#contract/connectors/connector.ts'
import { CONNECTOR_IMPORT_MAX_BYTES } from '#contract/plugins/manifest.ts'

import { useRpc } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { SegmentedControl } from '../../kit/SegmentedControl.tsx'
import { SettingsFold } from '../../kit/settings/SettingsFold.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import { SecretInput } from '../basics/SecretInput.tsx'
import styles from './adding.module.css'
import { parseCommand, pasteTarget, remoteUrl } from './commandLine.ts'
import { type OwnServer, ownServerManifest, type OwnServerFault } from './ownServer.ts'
import { ValueRows } from './ValueRows.tsx'

const MAX_KEY = 4088

/**
 * Both groups are picked from OwnServer so that they can be spread straight into ownServerManifest
 * on submit.
 */
type Local = Pick<OwnServer, 'args' | 'variables' | 'sites' | 'cwd'>
type Credential = Pick<OwnServer, 'auth' | 'key' | 'savedKey'>
/**
 * Undefined args mean that nobody has edited them, and the list parsed from the command is shown.
 * An empty array is different: the person has removed them all.
 */
const noLocal: Local = { args: undefined, variables: [], sites: '', cwd: '' }
const noCredential: Credential = { auth: 'none', key: '', savedKey: '' }

export interface OwnServerFormProps {
  formId: string
  busy: boolean
  /** Called with every edit. */
  edited: (isComplete: boolean) => void
  /** Takes the configuration to look at. */
  preview: (text: string) => void
}

/** Takes what the documentation of a server gives: a command, an address or a configuration. Everything else can stay closed. */
export function OwnServerForm({ formId, busy, edited, preview }: OwnServerFormProps) {
  const t = useT()
  const [paste, setPaste] = useState('')
  const [manual, setManual] = useState('')
  // The last chosen kind. It decides only while there is no target or the target was typed by
  // hand; a pasted text speaks for itself.
  const [mode, setMode] = useState<'stdio' | 'http'>('stdio')
  const [name, setName] = useState('')
  const [timeout, setTimeout] = useState('')
  const [local, setLocal] = useState(noLocal)
  const [credential, setCredential] = useState(noCredential)
  const [fault, setFault] = useState<OwnServerFault>()

  const pasted = pasteTarget(paste)
  const typed = manual.trim()
  // A paste that starts with a bracket or brace is taken as JSON, unless something typed by hand
  // replaces it.
  const isJson = !typed && /^[[{]/.test(pasted)
  const target = typed || pasted
  // Reads as (typed or no target) ? mode : scheme. A paste that begins with https: is online
  // whatever the mode says, while the same text typed by hand follows the mode.
  const online = typed || !target ? mode === 'http' : /^https?:/i.test(target)
  const shownMode = target && !isJson ? (online ? 'http' : 'stdio') : mode
  const parsed = isJson || online ? undefined : parseCommand(target)
  // The parsed address, used by begin to tell whether the target still points to the same place.
  // It is undefined for commands, JSON and text that gives no URL.
  const endpoint = online ? remoteUrl(target)?.href : undefined

  /** A key goes to the server that it was typed for, and to no other. */
  const begin = (next: string | undefined, complete: boolean): void => {
    // Any change of the address counts, even in its path: going from /mcp to /mcp2 empties the
    // key. An edit that leads to the same href keeps it.
    if (next !== endpoint) setCredential(noCredential)
    // Edited arguments take precedence over parsed ones, so without this reset those of the old
    // command would be joined to the new one. The name and the timeout are kept.
    setLocal(noLocal)
    setFault(undefined)
    edited(complete)
  }
  const changePaste = (text: string): void => {
    // Works from the new text, because the state still holds the old one until the next render.
    begin(remoteUrl(pasteTarget(text))?.href, pasteTarget(text) !== '')
    // Typed text wins over the paste, so it has to go or the new paste would have no effect.
    setManual('')
    setPaste(text)
  }
  const changeManual = (text: string): void => {
    // Once text is typed, mode decides the kind. Storing the shown kind first keeps a pasted
    // address an address when the person goes on to edit it by hand.
    setMode(shownMode)
    // Clearing the typed text can still leave a complete form, because the paste then counts
    // again.
    begin(shownMode === 'http' ? remoteUrl(text.trim())?.href : undefined, text.trim() !== '' || pasted !== '')
    setManual(text)
  }
  const chooseMode = (next: 'stdio' | 'http'): void => {
    // Only a real switch discards the texts, since a command makes no sense as an address.
    // Choosing the kind already in effect just stores it.
    if (next !== (online ? 'http' : 'stdio')) {
      begin(undefined, false)
      setPaste('')
      setManual('')
    }
    setMode(next)
  }
  const submit = (event: FormEvent): void => {
    event.preventDefault()
    if (busy || !target) return
    // JSON is passed on as it is; the name, timeout and other fields are hidden for it and are not
    // added.
    if (isJson) return preview(target)
    const manifest = ownServerManifest({ target, online, name, timeout, ...local, ...credential })
    // A string is the code of a fault, and anything else is the finished manifest.
    if (typeof manifest === 'string') setFault(manifest)
    else {
      setFault(undefined)
      // Made into text so that built and pasted configurations take the same way through preview.
      preview(JSON.stringify(manifest))
    }
  }

  return (
    <form id={formId} noValidate className={styles['form']} onSubmit={submit}>
      <TextArea
        data-dialog-initial-focus
        label={t('connectors.paste.label')}
        description={t('connectors.paste.hint')}
        className={styles['code'] ?? ''}
        rows={5}
        maxLength={CONNECTOR_IMPORT_MAX_BYTES}
        placeholder={t('connectors.paste.placeholder')}
        spellCheck={false}
        autoComplete="off"
        disabled={busy}
        value={paste}
        onChange={({ target: area }) => changePaste(area.value)}
      />
      <SettingsFold icon="settings" tone="blue" title={t('connectors.paste.manual')} summary={t('connectors.paste.manualNote')}>
        <div className={styles['fields']}>
          <SegmentedControl
            label={t('connectors.paste.mode')}
            options={[{ value: 'stdio', label: t('connectors.transport.stdio') }, { value: 'http', label: t('connectors.transport.http') }]}
            value={shownMode}
            disabled={busy}
            onValueChange={chooseMode}
          />
          <TextField
            label={t(shownMode === 'http' ? 'connectors.paste.manualUrl' : 'connectors.paste.manualCommand')}
            maxLength={4096}
            placeholder={isJson ? undefined : pasted}
            spellCheck={false}
            autoComplete="off"
            disabled={busy}
            value={manual}
            onChange={({ target: field }) => changeManual(field.value)}
          />
          {!isJson && (
            <>
              <TextField label={t('connectors.customName')} maxLength={200} autoComplete="off" disabled={busy} value={name} onChange={({ target: field }) => setName(field.value)} />
              {online ? (
                <CredentialFields credential={credential} disabled={busy} change={setCredential} />
              ) : (
                <LocalFields local={local} args={local.args ?? parsed?.args ?? []} disabled={busy} change={setLocal} fail={setFault} />
              )}
              <TextField
                label={t('connectors.paste.timeout')}
                type="number"
                min={1}
                max={CONNECTOR_STARTUP_MAX_SECONDS}
                placeholder={t('connectors.recovery.automatic')}
                disabled={busy}
                value={timeout}
                onChange={({ target: field }) => setTimeout(field.value)}
              />
            </>
          )}
        </div>
      </SettingsFold>
      {fault && <p role="alert" className={styles['fault']}>{t(`connectors.paste.error.${fault}`)}</p>}
    </form>
  )
}

interface CredentialFieldsProps {
  credential: Credential
  disabled: boolean
  change: (credential: Credential) => void
}

/**
 * Edits the credential that the parent owns; only the suggested names are kept here.
 */
function CredentialFields({ credential, disabled, change }: CredentialFieldsProps) {
  const t = useT()
  const { peer } = useRpc()
  const [savedNames, setSavedNames] = useState<readonly string[]>([])
  const isBearer = credential.auth === 'bearer'
  // Asks for the saved names only while bearer is chosen and a peer is there, and again when
  // either changes.
  useEffect(() => {
    if (!peer || !isBearer) return undefined
    const reading = new AbortController()
    // Offers only names that have a value, out of at most 50 entries. The aborted check drops an
    // answer that arrives after the cleanup.
    peer.call('secrets.list', { limit: 50 }, { signal: reading.signal }).then(
      ({ items }) => reading.signal.aborted || setSavedNames(items.filter(({ hasValue }) => hasValue).map(({ name }) => name)),
      // They are only suggestions.
      () => {},
    )
    return () => reading.abort()
  }, [peer, isBearer])
  // Choosing none or oauth starts from the empty credential, so a key and a saved name do not
  // linger behind hidden fields.
  return (
    <>
      <SegmentedControl
        label={t('connectors.customAuth')}
        options={(['none', 'bearer', 'oauth'] as const).map((value) => ({ value, label: t(`connectors.auth.${value}`) }))}
        value={credential.auth}
        disabled={disabled}
        onValueChange={(auth) => change(auth === 'bearer' ? { ...credential, auth } : { ...noCredential, auth })}
      />
      {isBearer && (
        <>
          <SecretInput
            label={t('connectors.paste.key')}
            description={t('connectors.paste.keyNote')}
            maxLength={MAX_KEY}
            disabled={disabled}
            value={credential.key}
            onValueChange={(key) => change({ ...credential, key })}
          />
          <TextField
            label={t('connectors.paste.savedKey')}
            list="saved-key-names"
            maxLength={64}
            spellCheck={false}
            autoComplete="off"
            disabled={disabled}
            value={credential.savedKey}
            onChange={({ target }) => change({ ...credential, savedKey: target.value })}
          />
          <datalist id="saved-key-names">{savedNames.map((name) => <option key={name} value={name} />)}</datalist>
        </>
      )}
    </>
  )
}

interface LocalFieldsProps {
  local: Local
  args: readonly string[]
  disabled: boolean
  change: (local: Local) => void
  fail: (fault: OwnServerFault | undefined) => void
}

/**
 * Edits the values of a local command. Each change passes a whole new Local to the parent, built
 * from the current one, so the fields not touched are carried along.
 */
function LocalFields({ local, args, disabled, change, fail }: LocalFieldsProps) {
  const t = useT()
  const { peer } = useRpc()
  const [picking, setPicking] = useState(false)
  // The picker can stay open while other fields are edited. The local seen by pick would then be
  // outdated and writing it back would undo those edits, so pick reads this ref.
  const latest = useRef(local)
  const isThere = useRef(false)
  // Has no dependency list on purpose: it runs after each render and keeps the ref current.
  useEffect(() => {
    latest.current = local
  })
  useEffect(() => {
    // Set in the effect and not just as the initial value, so that it is true again when React
    // Strict Mode runs the cleanup and then the effect a second time.
    isThere.current = true
    return () => void (isThere.current = false)
  }, [])
  const pick = async (): Promise<void> => {
    if (!peer) return
    setPicking(true)
    // Clears the fault shared with the form, so an old message does not stand beside a new
    // attempt.
    fail(undefined)
    try {
      const picked = await peer.call('connectors.pickWorkingDirectory', {})
      // A falsy result leaves the folder as it was. Nothing is written once these fields are gone,
      // for example after the target became an address.
      if (picked && isThere.current) change({ ...latest.current, cwd: picked.path })
    } catch {
      if (isThere.current) fail('folder')
    }
    // Reached after success and failure alike, because the catch does not throw again.
    setPicking(false)
  }
  // Arguments are shown as rows without names, and the names are dropped on the way back. The
  // first edit stores the full list: when --port, 80 was parsed and 80 becomes 90, args holds
  // --port, 90 until the target itself is edited.
  return (
    <>
      <ValueRows
        rows={args.map((value) => ({ name: '', value }))}
        disabled={disabled}
        change={(rows) => change({ ...local, args: rows.map(({ value }) => value) })}
      />
      <ValueRows named rows={local.variables} disabled={disabled} change={(variables) => change({ ...local, variables })} />
      <div className={styles['folder']}>
        <TextField
          label={t('connectors.paste.cwd')}
          maxLength={4096}
          spellCheck={false}
          autoComplete="off"
          disabled={disabled}
          value={local.cwd}
          onChange={({ target }) => change({ ...local, cwd: target.value })}
        />
        <Button variant="secondary" loading={picking} disabled={disabled || !peer} onClick={() => void pick()}>{t('connectors.paste.pickFolder')}</Button>
      </div>
      <TextArea
        label={t('connectors.paste.sites')}
        description={t('connectors.paste.siteExample')}
        rows={2}
        maxLength={16_384}
        spellCheck={false}
        disabled={disabled}
        value={local.sites}
        onChange={({ target }) => change({ ...local, sites: target.value })}
      />
    </>
  )
}
