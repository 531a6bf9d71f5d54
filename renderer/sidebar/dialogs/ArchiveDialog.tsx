import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './dialogs.module.css'

/** Asks before a Bot leaves the sidebar. */
export function ArchiveDialog({ bot, close }: { bot: Bot; close: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const { view, navigate } = useNavigation()
  const { busy, error, run } = useAction()
  const archive = async (): Promise<void> => {
    const archived = await run(() => requirePeer(peer).call('bots.archive', { botId: bot.id }))
    if (!archived) return
    close()
    // Nobody stays in a conversation that is gone.
    if (view.name === 'chat' && view.botId === bot.id) navigate({ name: 'chat' })
  }
  return (
    <Overlay
      title={t('workspace.archiveBot')}
      icon="archive"
      tone="red"
      busy={busy}
      close={close}
      footer={
        <>
          <Button variant="secondary" disabled={busy} onClick={close}>{t('common.cancel')}</Button>
          <Button loading={busy} disabled={!peer} onClick={() => void archive()}>{t('workspace.archiveBot')}</Button>
        </>
      }
    >
      <p className={styles['name']}>{bot.name}</p>
      <p>{t('workspace.confirmBot')}</p>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </Overlay>
  )
}
