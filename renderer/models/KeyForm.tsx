/*
 * Takes an API key for one provider, tests it and stores it, with side paths for a key from the
 * environment and for one that could not be tested. These ways of saving run through `attempt`,
 * which resets the offer to save untested, translates failures and empties the field on success.
 * The test button for a saved key shares the same task, so its messages appear in the form and it
 * can't be pressed while another action runs.
 */
import { type FormEvent, useState } from 'react'

import type { Provider } from '#contract/providers/provider.ts'
import { SafeSecretSchema } from '#contract/providers/values.ts'
import { RpcError } from '#contract/rpc/errors.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { failureCode } from '../common/failureText.ts'
import { useTask, SetupError } from '../common/useTask.ts'
import { Button } from '../kit/Button.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import { testAndSaveKey } from '../setup/testAndSaveKey.ts'
import styles from './form.module.css'
import { setupErrorOf } from './setupErrorOf.ts'

/** Takes a key, tries it, and keeps it when it works. */
export function KeyForm({ provider: { id: providerId, configured, keyHint, envDetected, envVarName } }: { provider: Provider }) {
  const t = useT()
  const { peer } = useRpc()
  const task = useTask(providerId)
  const [key, setKey] = useState('')
  /** The provider did not refuse this key; it only couldn't be tried. */
  const [untried, setUntried] = useState(false)

  // The default text says that the key works; saving without a test passes its own text, since
  // nothing was proved.
  const attempt = (action: () => Promise<unknown>, success = t('models.works')): void => {
    // An offer from an earlier try must not outlive the start of a new one.
    setUntried(false)
    void task.run(async () => {
      try {
        await action()
      } catch (error) {
        throw setupErrorOf(error)
      }
      // Runs only when the action did not throw, so after a failure the key is still there to be
      // corrected or saved untested.
      setKey('')
      task.setSuccess(success)
    })
  }
  const enter = (event: FormEvent): void => {
    event.preventDefault()
    const entered = SafeSecretSchema.safeParse(key.trim())
    // Enter can submit the form even with a blank field; that is passed over without a message.
    if (!key.trim()) return
    attempt(async () => {
      // Thrown inside the task so that it shows up as the field's error. It lies outside the inner
      // try, so a malformed key never leads to the offer to save it untested.
      if (!entered.success) throw new SetupError('models.keyInvalid')
      try {
        await testAndSaveKey(requirePeer(peer), providerId, { apiKey: entered.data })
      } catch (error) {
        // Only a failed call counts as untried, and not if the key was refused or secrets can't be
        // stored, because saving would be pointless then. The error is thrown on, so the user sees
        // the reason beside the offer.
        setUntried(error instanceof RpcError && !['auth_failed', 'secrets_unavailable'].includes(failureCode(error)))
        throw error
      }
    })
  }
  const disabled = !peer || task.blocked
  return (
    <form className={styles['form']} onSubmit={enter} noValidate>
      <TextField
        label={t(configured ? 'models.newKey' : 'setup.key')}
        type="password"
        autoComplete="off"
        spellCheck={false}
        autoFocus={!configured}
        value={key}
        disabled={disabled}
        onChange={(event) => {
          setKey(event.target.value)
          // The offer belongs to the key that was just tried; with the first change to the text it
          // no longer applies.
          setUntried(false)
        }}
        description={configured ? (keyHint ? t('models.newKeyNote', { hint: keyHint }) : t('models.newKeyNoteNoHint')) : t('setup.keySafe')}
        {...(task.error && { error: task.error })}
      />
      <div className={styles['actions']}>
        <Button type="submit" disabled={disabled || key.trim() === ''} loading={task.busy && key !== ''}>{t('models.saveAndTest')}</Button>
        {untried && !task.busy && (
          <Button variant="secondary" onClick={() => attempt(() => requirePeer(peer).call('providers.setApiKey', { providerId, apiKey: key.trim() }), t('setup.saved'))}>
            {t('models.saveUntested')}
          </Button>
        )}
        {envDetected && envVarName && (
          <Button variant="secondary" disabled={disabled || task.busy} onClick={() => attempt(() => testAndSaveKey(requirePeer(peer), providerId, 'environment'))}>
            {t('setup.keyFromEnvironment', { variable: envVarName })}
          </Button>
        )}
        {configured && <TestButton providerId={providerId} task={task} />}
      </div>
      {task.success && <p role="status" className={styles['status']}>{task.success}</p>}
    </form>
  )
}

/** Lets one of the saved provider's models answer. */
function TestButton({ providerId, task }: { providerId: string; task: ReturnType<typeof useTask> }) {
  const t = useT()
  const { peer } = useRpc()
  const test = async (): Promise<void> => {
    const { ok, error, verification } = await requirePeer(peer).call('providers.test', { providerId })
    // A failed test comes back as a normal answer with ok set to false, so it has to be thrown
    // here to reach the task's error.
    if (!ok) throw setupErrorOf(error ?? 'internal')
    // When only the credentials were verified the text says just that, and does not claim that a
    // model answered.
    task.setSuccess(t(verification === 'credentials' ? 'models.credentialsWork' : 'models.works'))
  }
  return <Button variant="ghost" disabled={!peer || task.busy} onClick={() => void task.run(test)}>{t('models.test')}</Button>
}
