/*
 * Takes an address, an optional key and the interface that the service speaks, and connects to it.
 * Submitting runs connectEndpoint through useSubmit, which also supplies the busy and error
 * states; the resulting offer goes to onConnected. There is one error for the whole form, and
 * isKeyRefused decides which field shows it: the key's, or else the address's.
 */
import { useState } from 'react'

import type { Api } from '#contract/providers/customProvider.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { Button } from '../kit/Button.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import { connectEndpoint } from './endpoint.ts'
import styles from './forms.module.css'
import type { ModelOffer } from './modelOffer.ts'
import { SetupStep } from './SetupStep.tsx'
import { useSubmit } from './useSubmit.ts'

/**
 * The value is what connectEndpoint receives, the label only what the person reads. Each value has
 * to be a member of Api.
 */
const interfaces: readonly { value: Api; label: string }[] = [
  { value: 'openai-completions', label: 'OpenAI' },
  { value: 'anthropic-messages', label: 'Anthropic' },
  { value: 'google-generative-ai', label: 'Gemini' },
]

/** A service of the person's own, anywhere. */
export function EndpointStep({ onBack, onConnected }: { onBack: () => void; onConnected: (offer: ModelOffer) => void }) {
  const t = useT()
  const { peer } = useRpc()
  const [address, setAddress] = useState('')
  const [key, setKey] = useState('')
  // Matches the first of the options, so one is selected from the start and api is never empty.
  const [api, setApi] = useState<Api>('openai-completions')

  // onConnected comes after the await: if connecting fails, the flow stays on this form with its
  // entries intact.
  const { busy, error, isKeyRefused, submit } = useSubmit(async () => {
    // Spaces alone count as no key: '  ' becomes '', and spreading '' adds no property, so apiKey
    // is left out rather than sent empty. ' abc ' is sent as { apiKey: 'abc' }.
    const apiKey = key.trim()
    onConnected(await connectEndpoint(requirePeer(peer), { address, api, ...(apiKey && { apiKey }) }))
  })

  return (
    <SetupStep title={t('setup.customTitle')} subtitle={t('setup.customSubtitle')} onBack={onBack} onSubmit={submit}>
      <div className={styles['fields']}>
        <TextField
          label={t('setup.address')}
          type="url"
          spellCheck={false}
          placeholder="https://example.com/v1"
          value={address}
          onChange={(event) => setAddress(event.target.value)}
          {...(error && !isKeyRefused && { error })}
        />
        <TextField
          label={t('setup.keyOptional')}
          type="password"
          autoComplete="off"
          spellCheck={false}
          value={key}
          onChange={(event) => setKey(event.target.value)}
          {...(error && isKeyRefused && { error })}
        />
        <div className={styles['field']}>
          <span aria-hidden className={styles['label']}>{t('setup.compatibleWith')}</span>
          <SegmentedControl label={t('setup.compatibleWith')} options={interfaces} value={api} onValueChange={setApi} />
        </div>
      </div>
      <div className={styles['actions']}>
        <Button type="submit" disabled={address.trim() === ''} loading={busy}>{t('setup.connect')}</Button>
      </div>
    </SetupStep>
  )
}
