/*
 * Loads a saved custom provider if there is one and shows the form that edits its connection,
 * headers and models. The outer component does the reading and decides when the editor may mount;
 * the editor takes its state from useCustomProvider and passes it on to the header and model
 * sections. After a save, the editor asks for another read, so that the notes about saved secrets
 * follow what is now stored.
 */
import { type FormEvent, useEffect, useState } from 'react'

import type { Api, CustomProviderInfo } from '#contract/providers/customProvider.ts'

import { useRpc } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { AppSelect } from '../../kit/combobox/AppSelect.tsx'
import { SegmentedControl } from '../../kit/SegmentedControl.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import styles from '../form.module.css'
import { presets } from '../presets.ts'
import { CustomHeaders } from './CustomHeaders.tsx'
import { CustomModels } from './CustomModels.tsx'
import { isSameServer } from './draft.ts'
import { useCustomProvider } from './useCustomProvider.ts'

/**
 * The values are what the draft and the saved record hold; the labels are product names and are
 * not translated.
 */
const apis: { value: Api; label: string }[] = [
  { value: 'openai-completions', label: 'OpenAI Chat Completions' },
  { value: 'openai-responses', label: 'OpenAI Responses' },
  { value: 'anthropic-messages', label: 'Anthropic Messages' },
  { value: 'google-generative-ai', label: 'Google Gemini' },
]

export interface CustomProviderFormProps {
  id: string
  /**
   * May turn true while the form is open, once a new provider has been saved; the first read
   * starts then.
   */
  isSaved: boolean
}

/** A service at an address that the person gives. */
export function CustomProviderForm({ id, isSaved }: CustomProviderFormProps) {
  const t = useT()
  const { peer } = useRpc()
  const [reading, setReading] = useState<{ saved?: CustomProviderInfo; failed?: true }>()
  // Counting up reruns the effect with the same id. Both the retry button and a finished save use
  // it.
  const [revision, setRevision] = useState(0)
  // Fixed at the first render. A new provider becomes saved while its editor is open, and without
  // this the wait for the first read would unmount the editor and lose its draft and its status
  // message.
  const [isNew] = useState(!isSaved)
  useEffect(() => {
    // A provider that isn't saved yet has nothing to read, so the editor starts with saved
    // undefined.
    if (!isSaved) return
    const asking = new AbortController()
    // A repeated read leaves the earlier answer in place until the new one arrives, so the editor
    // stays mounted meanwhile. A rejection after the abort is ignored, otherwise a cleanup would
    // show up as a failure.
    peer?.call('customProviders.get', { providerId: id }, { signal: asking.signal }).then(
      (saved) => setReading({ saved }),
      () => !asking.signal.aborted && setReading({ failed: true }),
    )
    return () => asking.abort()
  }, [peer, id, isSaved, revision])
  const reload = (): void => setRevision((now) => now + 1)
  if (reading?.failed) {
    return <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>{t('setup.failed')}</SettingsLine>
  }
  // The draft is filled once, when the editor mounts, so an existing provider has to be read
  // before that.
  if (!isNew && !reading?.saved) return null
  return <Editor id={id} saved={reading?.saved} onSaved={reload} />
}

function Editor({ id, saved, onSaved }: { id: string; saved: CustomProviderInfo | undefined; onSaved: () => void }) {
  const t = useT()
  const editor = useCustomProvider(id, saved, onSaved)
  const { draft, change, task, save } = editor
  // Entries of region and address from the preset; an id without a preset gives an empty list. The
  // region choice appears from two addresses on.
  const regions = Object.entries(presets[id]?.addresses ?? {})
  // Follows the address as it is typed. An address that can't be parsed yet counts as another
  // server, so the notes change until it is complete.
  const keepsSecrets = saved !== undefined && isSameServer(saved, draft.baseUrl)
  // Without preventDefault the browser would submit the form itself and load a page.
  const submit = (event: FormEvent): void => {
    event.preventDefault()
    save()
  }
  // Picking a region also empties the key field, so a key typed for one address isn't sent to the
  // other. The model section sits outside the form element because it contains a form of its own,
  // and HTML doesn't allow nested forms.
  return (
    <>
      <SettingsSection title={t('models.connection')}>
        <form className={styles['form']} onSubmit={submit} noValidate>
          <div className={styles['pair']}>
            <TextField label={t('models.custom.name')} autoFocus={!saved} value={draft.name} onChange={(event) => change({ name: event.target.value })} />
            <AppSelect label={t('setup.compatibleWith')} options={apis} value={draft.api} change={(value) => change({ api: apis.find((api) => api.value === value)?.value ?? draft.api })} />
          </div>
          {regions.length > 1 && (
            <SegmentedControl
              label={t('models.region')}
              options={regions.map(([region, value]) => ({ value, label: t(region === 'china' ? 'models.region.china' : 'models.region.global') }))}
              value={draft.baseUrl}
              onValueChange={(baseUrl) => change({ baseUrl, apiKey: '' })}
            />
          )}
          <TextField
            label={t('setup.address')}
            type="url"
            spellCheck={false}
            placeholder="https://example.com/v1"
            value={draft.baseUrl}
            onChange={(event) => change({ baseUrl: event.target.value })}
          />
          <TextField
            label={t(presets[id]?.needsKey ? 'setup.key' : 'setup.keyOptional')}
            type="password"
            autoComplete="off"
            spellCheck={false}
            disabled={task.blocked}
            value={draft.apiKey}
            onChange={(event) => change({ apiKey: event.target.value })}
            description={saved?.hasApiKey ? t(keepsSecrets ? 'models.custom.keyKept' : 'models.custom.keyStays') : t('setup.keySafe')}
          />
          <CustomHeaders editor={editor} keepsSaved={keepsSecrets} />
          {/* Enter saves from every field. */}
          <input type="submit" hidden />
        </form>
      </SettingsSection>
      <CustomModels editor={editor} />
      <div className={styles['group']}>
        <div className={styles['actions']}>
          <Button loading={task.busy} onClick={save}>{t('models.saveAndTest')}</Button>
        </div>
        {task.error && <p role="alert" className={styles['error']}>{task.error}</p>}
        {task.success && <p role="status" className={styles['note']}>{task.success}</p>}
      </div>
    </>
  )
}
