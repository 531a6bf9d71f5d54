import { useRpc } from '../base/rpc.ts'
import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'

/** Beside the word that the brain has failed: what a person can do about it. */
export function RestartBrain() {
  const { state } = useRpc()
  const t = useT()
  const background = window.veskbot?.background
  if (state !== 'failed' || !background) return null
  // What comes of it shows in the brain's state.
  return <Button onClick={() => void background.restart().catch(() => {})}>{t('background.startupRetry')}</Button>
}
