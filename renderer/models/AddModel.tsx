/*
 * Adds a model to a provider by its id and then tries it out. The typed id is checked against the
 * schema and the known models before anything is sent. Adding and testing are two calls in that
 * order, and `useTask` holds the busy state and the message shown under the field.
 */
import { type FormEvent, useState } from 'react'

import type { ModelInfo } from '#contract/providers/model.ts'
import { AddedModelIdSchema } from '#contract/providers/modelReference.ts'
import type { Provider } from '#contract/providers/provider.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { runErrorText } from '../common/failureText.ts'
import { SetupError, useTask } from '../common/useTask.ts'
import { Button } from '../kit/Button.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './form.module.css'

/** For models that are too new for the provider's list. */
export function AddModel({ provider: { id: providerId }, known }: { provider: Provider; known: readonly ModelInfo[] }) {
  const t = useT()
  const { peer } = useRpc()
  const task = useTask(providerId)
  const [name, setName] = useState('')
  const add = async (): Promise<void> => {
    // From here on the parsed id is used, not the typed text, so the comparison, both calls and
    // the messages agree on one value.
    const entered = AddedModelIdSchema.safeParse(name)
    if (!entered.success) throw new SetupError('models.addModel.invalid')
    const id = entered.data
    if (known.some((model) => model.id === id)) throw new SetupError('models.addModel.exists')
    const brain = requirePeer(peer)
    await brain.call('providers.addModel', { providerId, modelId: id })
    // The model is added by now, so the field is emptied before the test. A test that fails
    // doesn't take the model back.
    setName('')
    const { ok, error } = await brain.call('providers.test', { providerId, modelId: id })
    // A failed test is reported as a success with a reason, since the adding itself worked; it
    // appears as a status and not as an alert. A result without an error is worded as `internal`.
    task.setSuccess(ok ? t('models.addModel.works', { id }) : t('models.addModel.failed', { id, reason: runErrorText(error ?? 'internal', t) }))
  }
  const submit = (event: FormEvent): void => {
    // Keeps the browser from sending the form and loading the page anew. A name of nothing but
    // spaces then starts no task and shows no error.
    event.preventDefault()
    if (name.trim()) void task.run(add)
  }
  return (
    <form className={styles['form']} onSubmit={submit} noValidate>
      <div className={styles['add']}>
        <TextField
          label={t('models.addModel')}
          spellCheck={false}
          autoComplete="off"
          autoCapitalize="none"
          maxLength={200}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        <Button type="submit" variant="secondary" disabled={!peer || name.trim() === ''} loading={task.busy}>{t('models.add')}</Button>
      </div>
      {task.error && <p role="alert" className={styles['error']}>{task.error}</p>}
      {task.success && <p role="status" className={styles['note']}>{task.success}</p>}
      {!task.error && !task.success && <p className={styles['note']}>{t('models.addModel.note')}</p>}
    </form>
  )
}
