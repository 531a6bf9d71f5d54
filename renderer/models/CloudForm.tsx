/*
 * Shows the credential fields of one cloud provider, saves what was entered and then tests the
 * connection. Saved settings are fetched on mount and laid under whatever has been typed
 * meanwhile. On submit the flat map of field texts is turned into the nested shape the schema
 * expects, checked, stored and only then tested, all inside the task that also carries the busy
 * state and the messages. Two helpers at the end translate in opposite directions, from saved
 * config to field texts and back, and must agree on the text form of the deployments.
 */
import { type FormEvent, useEffect, useState } from 'react'

import { type CloudConfig, CloudCredentialsSchema } from '#contract/providers/cloud.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { runErrorText } from '../common/failureText.ts'
import { SetupError, useTask } from '../common/useTask.ts'
import { Button } from '../kit/Button.tsx'
import { TextArea } from '../kit/TextArea.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './form.module.css'
import { setupErrorOf } from './setupErrorOf.ts'

/**
 * Each name also serves as part of a text key, `auth.` plus the field, unless the form picks a
 * special label for it, so a new field needs its text as well.
 */
type Field = 'region' | 'accessKeyId' | 'sessionToken' | 'endpoint' | 'apiVersion' | 'deployments' | 'project' | 'location' | 'accountId' | 'gatewayId' | 'secret'

/**
 * Which fields a provider asks for, in the order they are shown. An id that is not listed gets a
 * form without inputs.
 */
const fields: Readonly<Record<string, readonly Field[]>> = {
  'amazon-bedrock': ['region', 'accessKeyId', 'secret', 'sessionToken'],
  azure: ['endpoint', 'apiVersion', 'deployments', 'secret'],
  'google-vertex': ['project', 'location', 'secret'],
  'cloudflare-workers-ai': ['accountId', 'secret'],
  'cloudflare-ai-gateway': ['accountId', 'gatewayId', 'secret'],
}

/**
 * Shown as password inputs. `save` empties the same three by name, so a field added here must be
 * added there too.
 */
const secrets: ReadonlySet<Field> = new Set(['secret', 'accessKeyId', 'sessionToken'])

/** What a cloud asks of those who have an account there. Its secrets are entered anew with each change. */
export function CloudForm({ id: providerId, configured }: { id: string; configured: boolean }) {
  const t = useT()
  const { peer } = useRpc()
  const task = useTask(providerId)
  // A missing entry means that nothing was saved or typed; the inputs show it as an empty string.
  const [values, setValues] = useState<Partial<Record<Field, string>>>({})
  useEffect(() => {
    // Aborted when the peer or provider changes or the form goes away, so a late answer does not
    // fill in a form it was not asked for.
    const asking = new AbortController()
    peer?.call('providers.getConfig', { providerId }, { signal: asking.signal }).then(
      (config) => config && setValues((typed) => ({ ...savedValues(config), ...typed })),
      // The form can be filled in anew.
      () => {},
    )
    return () => asking.abort()
  }, [peer, providerId])

  const save = async (): Promise<void> => {
    // Checked before the peer is needed, so incomplete input is reported without any call.
    const credentials = CloudCredentialsSchema.safeParse(credentialsOf(providerId, values))
    if (!credentials.success) throw new SetupError(providerId === 'azure' ? 'auth.incomplete.address' : 'auth.incomplete')
    const brain = requirePeer(peer)
    try {
      // Stored first, tested second: the test names only the provider and so works on what has
      // been stored.
      await brain.call('providers.setCredentials', credentials.data)
      const { ok, error } = await brain.call('providers.test', { providerId })
      // A failed test does not undo the saving, so it is told as a success message with the reason
      // in it rather than thrown.
      task.setSuccess(ok ? t('models.works') : t('models.savedButFailed', { reason: runErrorText(error ?? 'internal', t) }))
      // Reached only when both calls came back; if one of them throws, the typed secrets stay for
      // another try. The other fields keep their values either way.
      setValues((typed) => ({ ...typed, secret: '', accessKeyId: '', sessionToken: '' }))
    } catch (error) {
      throw setupErrorOf(error)
    }
  }
  const submit = (event: FormEvent): void => {
    event.preventDefault()
    void task.run(save)
  }
  return (
    <form className={styles['form']} onSubmit={submit} noValidate>
      {(fields[providerId] ?? []).map((field) => {
        const isFile = field === 'secret' && providerId === 'google-vertex'
        const Input = field === 'deployments' ? TextArea : TextField
        const key: TextKey = isFile ? 'auth.json' : field === 'secret' && providerId === 'amazon-bedrock' ? 'auth.secretAccessKey' : `auth.${field}`
        return (
          <Input
            key={field}
            label={t(key)}
            spellCheck={false}
            autoComplete="off"
            disabled={!peer || task.blocked}
            {...(secrets.has(field) && { type: 'password' })}
            value={values[field] ?? ''}
            onChange={({ target }: { target: { value: string } }) => setValues((typed) => ({ ...typed, [field]: target.value }))}
            {...noteOf(field, providerId, configured, t)}
          />
        )
      })}
      <div className={styles['actions']}>
        <Button type="submit" disabled={!peer || task.blocked} loading={task.busy}>{t('models.saveAndTest')}</Button>
      </div>
      {task.error && <p role="alert" className={styles['error']}>{task.error}</p>}
      {task.success && <p role="status" className={styles['note']}>{task.success}</p>}
    </form>
  )
}

function noteOf(field: Field, providerId: string, configured: boolean, t: Translator): { description?: string } {
  // Comes before the general note on secrets, so the service account field keeps this text even
  // when the provider is already configured.
  if (field === 'secret' && providerId === 'google-vertex') return { description: t('auth.json.note') }
  if (field === 'deployments' || field === 'sessionToken') return { description: t(`auth.${field}.note`) }
  return configured && field === 'secret' ? { description: t('auth.secret.note') } : {}
}

function savedValues(config: CloudConfig): Partial<Record<Field, string>> {
  switch (config.providerId) {
    case 'amazon-bedrock':
      // Only the region is carried over; the keys have to be typed again.
      return { region: config.region }
    case 'azure':
      // One line for each deployment, so { a: 'x', b: 'y' } becomes 'a = x' and 'b = y'.
      // `credentialsOf` splits the same form again on line breaks and equals signs.
      return { ...config, deployments: Object.entries(config.deployments).map((pair) => pair.join(' = ')).join('\n') }
    default:
      return config
  }
}

/** As the brain takes it, if everything is there. */
function credentialsOf(providerId: string, values: Partial<Record<Field, string>>): unknown {
  // Fields that are trimmed or split below default to an empty string; the others may stay
  // undefined, and the schema decides whether that will do.
  const { secret = '', deployments = '', endpoint, apiVersion, project, location, accountId, gatewayId, region, accessKeyId = '', sessionToken = '' } = values
  const key = secret.trim()
  if (providerId === 'amazon-bedrock') {
    const token = sessionToken.trim()
    // An empty session token is left out altogether instead of being sent as an empty string.
    return { providerId, region: region?.trim(), auth: { kind: 'keys', accessKeyId: accessKeyId.trim(), secretAccessKey: key, ...(token && { sessionToken: token }) } }
  }
  if (providerId === 'google-vertex') return { providerId, project, location, auth: { kind: 'serviceAccount', serviceAccountJson: key } }
  if (providerId === 'cloudflare-workers-ai') return { providerId, accountId, apiToken: key }
  if (providerId === 'cloudflare-ai-gateway') return { providerId, accountId, gatewayId, apiToken: key }
  // Blank lines yield an empty model name and are dropped here. Spaces around either part are
  // trimmed.
  const pairs = deployments.split('\n').map((line) => line.split('=').map((part) => part.trim())).filter(([model]) => model)
  // Azure is what remains after the cases above. A line without an equals sign uses the model name
  // for the deployment too: 'a = x' and 'b' give { a: 'x', b: 'b' }.
  return { providerId, endpoint, apiVersion, apiKey: key, deployments: Object.fromEntries(pairs.map(([model, name = model]) => [model, name])) }
}
