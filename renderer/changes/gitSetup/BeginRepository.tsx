import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'

export interface BeginRepositoryProps {
  folder: string
  botName: string
  disabled: boolean
  /** Says something to the Bot; resolves to whether it was accepted. */
  send: (text: string) => Promise<boolean>
}

/** In a folder without a repository: what that means, and how one begins. */
export function BeginRepository({ folder, botName, disabled, send }: BeginRepositoryProps) {
  const t = useT()
  const { busy, error, run } = useAction()
  const ask = () => run(async () => {
    if (!(await send(t('changes.empty.initMessage')))) throw new Error('The message was not accepted')
  }, () => 'changes.sendBlocked')
  return (
    <>
      <p>{t('changes.empty.notRepo', { folder })}</p>
      <Button variant="secondary" loading={busy} disabled={disabled} onClick={() => void ask()}>{t('changes.empty.init', { name: botName })}</Button>
      {error && <p role="alert">{t(error)}</p>}
    </>
  )
}
