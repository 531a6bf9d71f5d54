import { useRpc } from '../base/rpc.ts'
import { Logo } from '../kit/Logo.tsx'
import { useT } from '../kit/texts.ts'
import { RestartBrain } from './RestartBrain.tsx'

/** Looks as the start-up display does, so that nothing jumps when the application takes over. */
export function BrainStatusScreen() {
  const { state } = useRpc()
  const t = useT()
  return (
    <main className="startup">
      <Logo size={72} />
      <h1>{t('app.name')}</h1>
      <p role="status">{t(state === 'ready' ? 'brain.starting' : `brain.${state}`)}</p>
      <div>
        <RestartBrain />
      </div>
    </main>
  )
}
