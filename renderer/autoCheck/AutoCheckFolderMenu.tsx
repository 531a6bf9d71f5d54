/*
 * Shows the check commands for a conversation's folder, provided that one of its Bots has checking
 * enabled. The settings of all given Bots are read together, the first enabled one is chosen, and
 * its entry loads the folder and saves the commands. A change of settings makes the choice anew.
 */
import { useEffect, useState } from 'react'

import { useRpc } from '../base/rpc.ts'
import { useT } from '../kit/texts.ts'
import styles from './autoCheck.module.css'
import { FolderCommands } from './FolderCommands.tsx'
import { useAutoCheck } from './useAutoCheck.ts'

export interface AutoCheckFolderMenuProps {
  /** Of the conversation: one, or all members of a group. */
  botIds: readonly string[]
  conversationId: string | undefined
  nameOf: (botId: string) => string
}

/** Which commands check the folder of a conversation, if one of its Bots has them run. */
export function AutoCheckFolderMenu({ botIds, conversationId, nameOf }: AutoCheckFolderMenuProps) {
  // Joined into a string, the ids compare by value, so a new array with the same Bots does not
  // start the effect again.
  const botId = useCheckedBot(botIds.join(','))
  // The key mounts a new entry for another Bot or conversation, so no state is carried over.
  return botId && conversationId ? <Entry key={`${botId}:${conversationId}`} botId={botId} conversationId={conversationId} botName={nameOf(botId)} /> : null
}

function Entry({ botId, conversationId, botName }: { botId: string; conversationId: string; botName: string }) {
  const t = useT()
  const { peer } = useRpc()
  const { folder, setCommands } = useAutoCheck(peer, botId, conversationId)
  if (!folder) return null
  return (
    <section aria-label={t('autoCheck.menuTitle')} className={styles['section']}>
      <h3>{t('autoCheck.menuTitle')}</h3>
      <FolderCommands folder={folder} botName={botName} save={setCommands} />
    </section>
  )
}

/** The first of them that has its changes checked. */
function useCheckedBot(ids: string): string | undefined {
  const { peer } = useRpc()
  const [checked, setChecked] = useState<{ ids: string; botId: string | undefined }>()
  useEffect(() => {
    if (!peer) return
    let reading = new AbortController()
    const read = async (): Promise<void> => {
      // Ends the read before it, so an older answer cannot overwrite a newer one.
      reading.abort()
      reading = new AbortController()
      const { signal } = reading
      // Splitting an empty string gives one empty id, which the filter removes.
      const botIds = ids.split(',').filter(Boolean)
      // A Bot whose settings cannot be read counts as not enabled, and the others are still
      // considered.
      const enabled = await Promise.all(botIds.map((botId) => peer.call('autoCheck.get', { botId }, { signal }).then((settings) => settings.enabled, () => false)))
      // The order of the ids decides, not the order of the answers: false, true, true picks the
      // second Bot.
      if (!signal.aborted) setChecked({ ids, botId: botIds.find((_, index) => enabled[index]) })
    }
    void read()
    const unsubscribe = peer.on('autoCheck.changed', ({ reason }) => {
      if (reason === 'settings') void read()
    })
    return () => {
      reading.abort()
      unsubscribe()
    }
  }, [peer, ids])
  // An answer for other ids is not used, so nothing shows until the new read is done.
  return checked?.ids === ids ? checked.botId : undefined
}
