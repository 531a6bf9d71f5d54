/*
 * Connects to a model server on this computer, starting from the preset of the chosen program.
 * Program and address are separate states: choosing a program fills in its address, which can then
 * be edited, for instance for another port. Submitting merges preset and address into one endpoint
 * for connectEndpoint, and the offer it returns goes to onConnected.
 */
import { useState } from 'react'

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

/** Where each program listens unless somebody told it otherwise. */
const programs = {
  ollama: { name: 'Ollama', address: 'http://127.0.0.1:11434/v1', compat: { supportsDeveloperRole: false } },
  lmstudio: { name: 'LM Studio', address: 'http://127.0.0.1:1234/v1' },
  vllm: { name: 'vLLM', address: 'http://127.0.0.1:8000/v1' },
} as const
/**
 * Derived from the presets, so a program added there is accepted here at once; it still needs its
 * own entry in the options.
 */
type Program = keyof typeof programs

const options: readonly { value: Program; label: string }[] = [
  { value: 'ollama', label: programs.ollama.name },
  { value: 'lmstudio', label: programs.lmstudio.name },
  { value: 'vllm', label: programs.vllm.name },
]

/** A program on this computer that runs models. */
export function LocalStep({ onBack, onConnected }: { onBack: () => void; onConnected: (offer: ModelOffer) => void }) {
  const t = useT()
  const { peer } = useRpc()
  const [program, setProgram] = useState<Program>('ollama')
  // The type is spelled out because the presets are constants: a state typed by those literal
  // addresses would not accept what a person enters.
  const [address, setAddress] = useState<string>(programs.ollama.address)

  const { busy, error, submit } = useSubmit(async () => {
    // The preset is spread first, so that the entered address replaces its own. With ollama and
    // port 9000 entered, the name stays 'Ollama', the id is 'ollama', compat comes along and the
    // address has port 9000. The other two presets bring no compat.
    const endpoint = { ...programs[program], id: program, address, api: 'openai-completions' } as const
    onConnected(await connectEndpoint(requirePeer(peer), endpoint))
  })

  return (
    <SetupStep title={t('setup.localTitle')} subtitle={t('setup.localSubtitle')} onBack={onBack} onSubmit={submit}>
      <div className={styles['fields']}>
        <SegmentedControl
          label={t('setup.program')}
          options={options}
          value={program}
          onValueChange={(chosen) => {
            setProgram(chosen)
            // Replaces whatever was entered, so an address edited for one program isn't carried
            // over to another.
            setAddress(programs[chosen].address)
          }}
        />
        <TextField
          label={t('setup.address')}
          type="url"
          spellCheck={false}
          value={address}
          onChange={(event) => setAddress(event.target.value)}
          {...(error && { error })}
        />
      </div>
      <div className={styles['actions']}>
        <Button type="submit" autoFocus disabled={address.trim() === ''} loading={busy}>{t('setup.connect')}</Button>
      </div>
    </SetupStep>
  )
}
