import { useEffect, useState } from 'react'

import type { Api } from '#contract/providers/customProvider.ts'

import { Button } from '../kit/Button.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { TextField } from '../kit/TextField.tsx'
import { requirePeer, useRpc } from '../shell/rpc.ts'
import { useT } from '../shell/settings.ts'
import styles from './forms.module.css'
import type { ModelOffer } from './modelOffer.ts'
import { SetupStep } from './SetupStep.tsx'
import { useSubmit } from './useSubmit.ts'

export interface EndpointStepProps {
  kind: 'local' | 'custom'
  onBack: () => void
  onConnected: (offer: ModelOffer) => void
}

const interfaces: readonly { value: Api; label: string }[] = [
  { value: 'openai-completions', label: 'OpenAI' },
  { value: 'anthropic-messages', label: 'Anthropic' },
  { value: 'google-generative-ai', label: 'Gemini' },
]

const OLLAMA = 'http://127.0.0.1:11434/v1'

export function EndpointStep({ kind, onBack, onConnected }: EndpointStepProps) {
  const t = useT()
  const { peer } = useRpc()
  const local = kind === 'local'
  const [address, setAddress] = useState(local ? OLLAMA : '')
  const [key, setKey] = useState('')
  const [api, setApi] = useState<Api>('openai-completions')
  const [invalid, setInvalid] = useState(false)

  useEffect(() => {
    if (!local || !peer) return
    const search = new AbortController()
    peer.call('local.detectOllama', undefined, { signal: search.signal }).then(
      ({ running, baseUrl }) => {
        if (running) setAddress((current) => (current === OLLAMA ? baseUrl : current))
      },
      () => {},
    )
    return () => search.abort()
  }, [peer, local])

  const { busy, error, submit } = useSubmit(async () => {
    const url = webAddress(address)
    setInvalid(!url)
    if (!url) return
    const apiKey = key.trim()
    const connection = { baseUrl: url.href.replace(/\/$/, ''), api, ...(apiKey && { apiKey }) }
    const { models } = await requirePeer(peer).call('customProviders.fetchModels', connection)
    onConnected({
      models: models.map(({ id }) => ({ id, name: id })),
      async prepare(id) {
        const offered = models.some((model) => model.id === id) ? models : [...models, { id }]
        const provider = await requirePeer(peer).call('customProviders.upsert', { ...connection, name: url.host, models: offered })
        return { provider: provider.id, id }
      },
    })
  })

  return (
    <SetupStep
      title={t(local ? 'setup.localTitle' : 'setup.customTitle')}
      subtitle={t(local ? 'setup.localSubtitle' : 'setup.customSubtitle')}
      onBack={onBack}
      onSubmit={submit}
    >
      <div className={styles['fields']}>
        <TextField
          label={t('setup.address')}
          type="url"
          autoFocus
          spellCheck={false}
          placeholder="https://example.com/v1"
          value={address}
          onChange={(event) => setAddress(event.target.value)}
          {...(invalid ? { error: t('setup.addressInvalid') } : error && { error })}
        />
        {!local && (
          <>
            <TextField
              label={t('setup.keyOptional')}
              type="password"
              autoComplete="off"
              spellCheck={false}
              value={key}
              onChange={(event) => setKey(event.target.value)}
            />
            <div className={styles['field']}>
              <span aria-hidden className={styles['label']}>{t('setup.compatibleWith')}</span>
              <SegmentedControl label={t('setup.compatibleWith')} options={interfaces} value={api} onValueChange={setApi} />
            </div>
          </>
        )}
      </div>
      <div className={styles['actions']}>
        <Button type="submit" disabled={address.trim() === ''} loading={busy}>{t('setup.connect')}</Button>
      </div>
    </SetupStep>
  )
}

function webAddress(text: string): URL | undefined {
  const url = URL.parse(text.trim())
  return url && /^https?:$/.test(url.protocol) ? url : undefined
}
