import { Logo } from '../kit/Logo.tsx'
import { RestartBrain } from './RestartBrain.tsx'
import { useRpc } from './rpc.ts'
import { useT } from './settings.ts'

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
