import { Activity, useState } from 'react'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { BotsStep } from './BotsStep.tsx'
import { ConnectFlow } from './ConnectFlow.tsx'
import { HelloStep } from './HelloStep.tsx'
import { MeetStep } from './MeetStep.tsx'
import { type ModelOffer, makeDefault } from './modelOffer.ts'
import { ModelStep } from './ModelStep.tsx'
import { forgetStep, rememberStep, resumedStep, type WelcomeStep } from './resumedStep.ts'

/** From an empty machine to Bots that fit the person's work, and a first answer. Whoever closes it goes on where they were. */
export function SetupFlow({ onDone }: { onDone: () => Promise<void> }) {
  const { settings } = useSettings()
  const [begun] = useState(() => resumedStep(Boolean(settings?.defaultModel)))
  const [step, setStep] = useState(begun)
  // Connected before the window was closed, a model stays: going back would ask for its key again.
  const asksForModel = begun === 'hello' || begun === 'model'
  const go = (next: WelcomeStep): void => {
    rememberStep(next)
    setStep(next)
  }
  const finish = async (): Promise<void> => {
    await onDone()
    forgetStep()
  }
  return (
    <>
      {step === 'hello' && <HelloStep onContinue={() => go('model')} />}
      {/* Whoever comes back finds the model that they chose. */}
      {asksForModel && (
        <Activity mode={step === 'model' ? 'visible' : 'hidden'}>
          <ModelFlow onBack={() => go('hello')} onDone={() => go('bots')} />
        </Activity>
      )}
      {step === 'bots' && <BotsStep {...(asksForModel && { onBack: () => go('model') })} onDone={() => go('meet')} />}
      {step === 'meet' && <MeetStep onBack={() => go('bots')} onDone={finish} />}
    </>
  )
}

function ModelFlow({ onBack, onDone }: { onBack: () => void; onDone: () => void }) {
  const { peer } = useRpc()
  const [offer, setOffer] = useState<ModelOffer>()
  const choose = async ({ prepare }: ModelOffer, id: string): Promise<void> => {
    const brain = requirePeer(peer)
    await makeDefault(brain, await prepare(brain, id))
    onDone()
  }
  return (
    <>
      {/* Whoever comes back from the models finds what they entered. */}
      <Activity mode={offer ? 'hidden' : 'visible'}>
        <ConnectFlow onBack={onBack} onConnected={setOffer} />
      </Activity>
      {offer && <ModelStep models={offer.models} onBack={() => setOffer(undefined)} onChoose={(id) => choose(offer, id)} />}
    </>
  )
}
