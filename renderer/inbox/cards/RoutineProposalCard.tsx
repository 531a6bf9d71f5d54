/*
 * Shows a routine that a bot proposes and sends the person's yes or no over RPC. An open proposal
 * gets its draft and two buttons, one with another status a single line of text. The proposal that
 * comes back is handed to `settled`; the card holds no copy of it.
 */
import type { RoutineProposal } from '#contract/routines/proposal.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './card.module.css'
import { Problem } from './Problem.tsx'

export interface RoutineProposalCardProps {
  proposal: RoutineProposal
  /** Takes the proposal as the person's answer left it. */
  settled: (proposal: RoutineProposal) => void | Promise<void>
}

/** What a Bot would do regularly. Where it lacks something, the conversation is the place to say it. */
export function RoutineProposalCard({ proposal: { id, botId, payload, status }, settled }: RoutineProposalCardProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // The status is part of the text key, so each status but 'open' needs a text of its own. The
  // return stands after the hooks, which have to run in the same order on every render.
  if (status !== 'open') return <p role="status" className={styles['lines']}>{t(`routines.proposal.${status}`)}</p>
  // Missing fields block only the yes; declining stays possible.
  const { draft: { name, instructions }, missingFields } = payload
  const resolve = (accept: boolean): void =>
    void run(async (signal) => {
      const { proposal } = await requirePeer(peer).call('routines.proposal.resolve', { proposalId: id, accept }, { signal })
      // An answer about another proposal or bot is dropped. Awaiting `settled` keeps the promise
      // given to `run` pending until the parent has taken the result.
      if (proposal.id === id && proposal.botId === botId) await settled(proposal)
    })
  return (
    <>
      <div className={styles['lines']}>
        {name && <strong>{name}</strong>}
        {instructions && <p>{instructions}</p>}
        {missingFields.length > 0 && <p>{t('routines.proposal.incomplete')}</p>}
      </div>
      <div className={styles['actions']}>
        <Button loading={busy} disabled={!peer || missingFields.length > 0} onClick={() => resolve(true)}>{t('routines.proposal.accept')}</Button>
        <Button variant="secondary" disabled={!peer || busy} onClick={() => resolve(false)}>{t('routines.proposal.decline')}</Button>
      </div>
      <Problem error={error} />
    </>
  )
}
