/*
 * Connects a provider with a key, either typed or found in the environment. Both ways run through
 * connect, which tests and saves the key, then lists the provider's models and offers them. Each
 * way has its own useSubmit, so one button can show that it is loading while the other is
 * disabled. The two share a single place for errors, under the key field.
 */
import { useState } from 'react'

import type { Provider } from '#contract/providers/provider.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { Button } from '../kit/Button.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './forms.module.css'
import { byPromise, type ModelOffer } from './modelOffer.ts'
import { SetupStep } from './SetupStep.tsx'
import { testAndSaveKey } from './testAndSaveKey.ts'
import { useSubmit } from './useSubmit.ts'

export interface KeyStepProps {
  provider: Provider
  onBack: () => void
  onConnected: (offer: ModelOffer) => void
}

export function KeyStep({ provider, onBack, onConnected }: KeyStepProps) {
  const t = useT()
  const { peer } = useRpc()
  const [key, setKey] = useState('')
  const providerId = provider.id

  // The word 'environment' stands in for a key, so the key itself never passes through this form.
  const connect = async (candidate: { apiKey: string } | 'environment'): Promise<void> => {
    const brain = requirePeer(peer)
    // Has to come first: if it rejects, no models are listed and onConnected isn't called.
    await testAndSaveKey(brain, providerId, candidate)
    const available = await brain.call('models.list', { availableOnly: true })
    // The reply covers other providers too. filter makes a new array, so sorting in place leaves
    // the reply as it was.
    const models = available.filter((model) => model.provider === providerId).sort(byPromise)
    // The key is already saved, so prepare has nothing to store and ignores the brain; it only
    // pairs the chosen id with this provider.
    onConnected({ models, prepare: async (_, id) => ({ provider: providerId, id }) })
  }
  const entered = useSubmit(() => connect({ apiKey: key.trim() }))
  const found = useSubmit(() => connect('environment'))
  // If both ways have failed, the error of the typed key is shown.
  const error = entered.error ?? found.error

  return (
    <SetupStep
      title={t('setup.connectTo', { name: provider.name })}
      subtitle={t('setup.keyHint', { name: provider.name })}
      onBack={onBack}
      onSubmit={entered.submit}
    >
      <TextField
        label={t('setup.key')}
        type="password"
        autoComplete="off"
        spellCheck={false}
        value={key}
        onChange={(event) => setKey(event.target.value)}
        description={t('setup.keySafe')}
        {...(error && { error })}
      />
      <div className={styles['actions']}>
        <Button type="submit" disabled={key.trim() === '' || found.busy} loading={entered.busy}>{t('setup.connect')}</Button>
        {provider.envDetected && provider.envVarName && (
          <Button variant="secondary" disabled={entered.busy} loading={found.busy} onClick={() => void found.submit()}>
            {t('setup.keyFromEnvironment', { variable: provider.envVarName })}
          </Button>
        )}
      </div>
    </SetupStep>
  )
}
