/*
 * Runs an import dialog in two stages: a form or file choice is read into a preview, and the
 * preview is then reviewed and installed. The progress of both stages lives in the task from
 * usePluginImport, and the presence of task.preview alone decides which stage is shown. The submit
 * button sits in the footer, outside the form, and reaches it through a shared form id. If a read
 * leaves a repair to make, a second small form repeats it with the name of a variable for the key.
 */
import { type FormEvent, useId, useState } from 'react'

import { ConnectorEnvNameSchema } from '#contract/plugins/manifest.ts'

import { useRpc } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useTexts } from '../../kit/texts.ts'
import { ConnectionTile } from '../access/ConnectionTile.tsx'
import { localText } from '../basics/localText.ts'
import styles from './adding.module.css'
import { ImportReview } from './ImportReview.tsx'
import { OwnServerForm } from './OwnServerForm.tsx'
import { type PluginImport, type PluginImportOptions, usePluginImport } from './usePluginImport.ts'

export interface ImportPluginProps extends PluginImportOptions {
  /** One server of the person's own, in place of a package. */
  custom?: boolean
}

/** Connects servers: says first what would be installed, and installs it only when the person says so. */
export function ImportPlugin({ custom = false, ...options }: ImportPluginProps) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const formId = useId()
  const task = usePluginImport(options)
  // Set by whichever form is shown, on each edit. It only gates the preview button; the forms
  // check their own text again on submit.
  const [isComplete, setComplete] = useState(false)
  const { preview, busy, installing, uncertain, error } = task
  // The name on the application card wins over the one in the manifest. Before a preview there is
  // none, and the title falls back to a general one.
  const name = preview && (preview.plugin?.application?.name[language] ?? localText(preview.manifest.name[language], language))
  const title = name ? t('connections.drawer.connectTitle', { name }) : t(custom ? 'connectors.preset.custom' : 'connectors.import')
  // The symlink error names the link when the task knows it; otherwise the error key is translated
  // as it is.
  const problem = error && (error === 'connectors.importSymlink' && task.symlink ? t('connectors.importSymlinkNamed', { name: task.symlink }) : t(error))
  // Stays usable while a source is being read; only a running install blocks it.
  const cancel = <Button variant="secondary" disabled={installing} onClick={options.close}>{t('common.cancel')}</Button>

  // With an uncertain result the whole footer is swapped, so neither install, retry nor cancel is
  // offered, only the way back to the list.
  const footer = uncertain ? (
    <>
      <p role="alert" className={styles['problem']}>{t('connectors.importUncertain')}</p>
      <Button
        onClick={() => {
          // The install may have gone through, so the change is reported even though no success
          // was confirmed.
          options.changed()
          options.close()
        }}
      >
        {t('connectors.checkList')}
      </Button>
    </>
  ) : (
    <>
      {problem && <p role="alert" className={styles['problem']}>{problem}</p>}
      {cancel}
      {preview ? (
        <InstallButtons task={task} />
      ) : (
        <Button type="submit" form={formId} loading={busy} disabled={!peer || !isComplete}>{t('connectors.preview')}</Button>
      )}
    </>
  )
  // Only installing marks the overlay as busy, not reading. The tile is passed once a name is
  // known; until then the plug icon is the only one given.
  return (
    <Overlay title={title} icon="plug" tone="teal" {...(name && { titleIcon: <ConnectionTile name={name} /> })} busy={installing} close={options.close} footer={footer}>
      {preview ? (
        <>
          <ImportReview preview={preview} task={task} />
          {task.isEmpty && <SettingsLine role="status">{t('connectors.nothingToImport')}</SettingsLine>}
          {task.isExpired && <SettingsLine role="alert" tone="warn" action={<Button variant="secondary" onClick={task.restart}>{t('common.back')}</Button>}>{t('connectors.expired')}</SettingsLine>}
          {error === 'connectors.importSymlink' && !busy && <Button variant="secondary" onClick={task.restart}>{t('connectors.chooseAnotherPackage')}</Button>}
        </>
      ) : (
        <>
          {custom ? (
            <OwnServerForm
              formId={formId}
              busy={busy || !peer}
              edited={(complete) => {
                setComplete(complete)
                // The repair repeats the source it was offered for, which no longer matches once
                // the form is edited.
                task.forgetRepair()
              }}
              preview={(text) => void task.read({ kind: 'json', text })}
            />
          ) : (
            <PackageForm formId={formId} task={task} edited={setComplete} />
          )}
          {task.repair && !busy && <KeyRepair task={task} />}
        </>
      )}
    </Overlay>
  )
}

/**
 * Offers what the state allows. With servers there are two choices, install(false) to import only
 * and install(true) to connect as well; a package without servers has just install(true) under
 * another label. After a partial install a single retry remains, and it enables too.
 */
function InstallButtons({ task }: { task: PluginImport }) {
  const { t } = useTexts()
  const { preview, canImport, installing, isPartial } = task
  // During the install disabled stays false whatever canRetry says, so that loading alone marks
  // the button.
  if (isPartial) return <Button loading={installing} disabled={!installing && !task.canRetry} onClick={() => void task.install(true)}>{t('common.retry')}</Button>
  const hasServers = (preview?.manifest.servers.length ?? 0) > 0
  return (
    <>
      {hasServers && <Button variant="secondary" disabled={!canImport} onClick={() => void task.install(false)}>{t('connections.drawer.importOnly')}</Button>}
      <Button loading={installing} disabled={!installing && !canImport} onClick={() => void task.install(true)}>
        {t(hasServers ? 'connections.drawer.connect' : 'connectors.importEnable')}
      </Button>
    </>
  )
}

/**
 * Offers three sources: pasted JSON goes through submit to task.read, a folder or a file goes
 * through task.pick. The text stays here until submit, and the parent learns only whether there is
 * some.
 */
function PackageForm({ formId, task, edited }: { formId: string; task: PluginImport; edited: (isComplete: boolean) => void }) {
  const { t } = useTexts()
  const { peer } = useRpc()
  const [text, setText] = useState('')
  const disabled = task.busy || !peer
  return (
    <form
      id={formId}
      noValidate
      className={styles['form']}
      onSubmit={(event) => {
        event.preventDefault()
        // The trim only tests for emptiness; the text is sent as typed. The check is needed
        // because a form can be submitted by other means than the button in the footer.
        if (text.trim() && !disabled) void task.read({ kind: 'json', text })
      }}
    >
      <p className={styles['note']}>{t('connectors.jsonNote')}</p>
      <div className={styles['buttons']}>
        <Button data-dialog-initial-focus variant="secondary" disabled={disabled} onClick={() => void task.pick('directory')}>{t('connectors.chooseDirectory')}</Button>
        <Button variant="secondary" disabled={disabled} onClick={() => void task.pick('file')}>{t('connectors.chooseJson')}</Button>
      </div>
      <TextArea
        label={t('connectors.json')}
        className={styles['code'] ?? ''}
        rows={8}
        spellCheck={false}
        autoComplete="off"
        disabled={disabled}
        value={text}
        onChange={({ target }) => {
          setText(target.value)
          // Uses the value of the event, since text still holds the previous one during this
          // render.
          edited(target.value.trim() !== '')
          task.forgetRepair()
        }}
      />
    </form>
  )
}

/** Command lines can be read by every program, so a key moves from there into a variable. */
function KeyRepair({ task }: { task: PluginImport }) {
  const { t } = useTexts()
  const [name, setName] = useState('')
  // Either the word "file" or the earlier source, ready to be read again.
  const { repair } = task
  // Checks the trimmed name, the same form that is sent, so spaces around it do no harm.
  const isValid = ConnectorEnvNameSchema.safeParse(name.trim()).success
  const submit = (event: FormEvent): void => {
    event.preventDefault()
    if (!isValid || !repair) return
    const moveCommandKeyTo = name.trim()
    // For "file" there is no content to repeat, so the person picks the file once more. Otherwise
    // the earlier source is read again with the variable name added: " API_KEY " is passed as
    // moveCommandKeyTo "API_KEY".
    void (repair === 'file' ? task.pick('file', moveCommandKeyTo) : task.read({ ...repair, moveCommandKeyTo }))
  }
  // Rendered beside the main form and not inside it, because HTML does not allow nested forms.
  return (
    <form noValidate className={styles['repair']} onSubmit={submit}>
      <TextField
        label={t('connectors.paste.keyEnvironment')}
        description={t('connectors.paste.keyEnvironmentHint')}
        maxLength={64}
        spellCheck={false}
        autoComplete="off"
        value={name}
        onChange={({ target }) => setName(target.value)}
      />
      <Button type="submit" variant="secondary" disabled={!isValid}>{t(repair === 'file' ? 'connectors.paste.pickKeyFile' : 'connectors.paste.moveKey')}</Button>
    </form>
  )
}
