/*
 * Shows the changes feature on one gallery page: cards for two example runs, and the side pane
 * next to them while it is open. One peer reaches everything below through RpcContext. The pane's
 * state is shared: useChatChanges takes it and returns `open`, which goes down by
 * ChangesLinkContext, and `request`, which goes to ChangesPane.
 */
import { useState } from 'react'

import { RpcContext } from '../base/rpc.ts'
import { ComposerDraftProvider } from '../common/ComposerDraftProvider.tsx'
import styles from '../gallery/sidePane.module.css'
import { Button } from '../kit/Button.tsx'
import { SidePane } from '../sidePane/SidePane.tsx'
import { useSidePane } from '../sidePane/useSidePane.ts'
import { TurnCard } from './cards/TurnCard.tsx'
import { ChangesPane } from './ChangesPane.tsx'
import { exampleChanges, exampleLargeRun, exampleRun } from './exampleChanges.ts'
import { ChangesLinkContext } from './source/link.ts'
import { useChatChanges } from './source/useChatChanges.ts'

const target = { conversationKey: 'dm:00000000-0000-4000-8000-000000000001', topicId: '00000000-0000-4000-8000-000000000002' } as const

/** What Bots changed, under their replies and beside them. */
export function Changes() {
  // Kept in state so that the same peer serves each render. Effects such as the one in useDiff
  // depend on the peer and would read everything again if it were another.
  const [peer] = useState(exampleChanges)
  const pane = useSidePane(true)
  const { request, open } = useChatChanges(pane)
  const content = <ChangesPane target={target} botName="Rosa" request={request} wide={pane.wide} running={false} />
  return (
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <ComposerDraftProvider>
        <ChangesLinkContext value={open}>
          <main data-wide={pane.wide || undefined} className={styles['page']}>
            <div>
              <TurnCard runId={exampleRun} />
              <TurnCard runId={exampleLargeRun} />
              {!pane.open && <Button variant="ghost" onClick={() => pane.show('changes')}>…</Button>}
            </div>
            {pane.open && <SidePane pane={pane} slots={[{ id: 'changes', content }]} />}
          </main>
        </ChangesLinkContext>
      </ComposerDraftProvider>
    </RpcContext>
  )
}
