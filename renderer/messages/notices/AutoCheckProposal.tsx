/*
 * Shows the check commands that a Bot proposes and sends the person's decision over RPC. While the
 * notice is pending, the commands can be accepted as they stand, edited first or declined;
 * afterwards only the outcome is shown. The draft decides between list and text field, and the
 * status always comes from the notice, so an answer shows as accepted or declined once the notice
 * itself changes.
 */
import { useState } from 'react'

import type { ChatNotice } from '#contract/notices/notice.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { parseCommands } from '../../autoCheck/parseCommands.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { IconTile } from '../../kit/IconTile.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './notices.module.css'

type Proposal = Extract<ChatNotice, { kind: 'auto_check_proposal' }>

/**
 * Matches on the message of the error: a proposal that is already closed gets its own text, and
 * anything else the general one.
 */
const failureText = (failure: unknown): TextKey =>
  failure instanceof Error && failure.message === 'autocheck_proposal_closed' ? 'autoCheck.proposal.closed' : 'autoCheck.failed'

/** The commands by which a Bot would have its changes checked, for the person to decide about. */
export function AutoCheckProposal({ notice, name }: { notice: Proposal; name: string }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // Undefined means that nobody is editing. An empty string is still a draft and keeps the text
  // field open.
  const [draft, setDraft] = useState<string>()
  const [isInvalid, setInvalid] = useState(false)
  const { id: noticeId, commands, folderName, note, status } = notice
  const isPending = status === 'pending'
  // Serves both to open the field, with the commands joined one per line, and to take each
  // keystroke. Either way an earlier complaint about the input goes away.
  const edit = (text: string): void => {
    setDraft(text)
    setInvalid(false)
  }
  // Three cases: declining ignores the draft, accepting without a draft sends no commands, and
  // accepting with a draft sends the parsed ones. A draft that cannot be parsed is marked invalid
  // and stays open, and nothing is sent.
  const answer = async (accept: boolean): Promise<void> => {
    const changed = accept && draft !== undefined ? parseCommands(draft) : undefined
    setInvalid(accept && draft !== undefined && !changed)
    if (accept && draft !== undefined && !changed) return
    const request = { noticeId, accept, ...(changed && { commands: changed }) }
    // The draft is dropped only after a successful call, so a failure leaves the person's edits in
    // place.
    if (await run((signal) => requirePeer(peer).call('autoCheck.proposal.resolve', request, { signal }), failureText)) setDraft(undefined)
  }
  const title = t('autoCheck.proposal.title', { name })
  // An empty folderName stands for the home folder and gets a wording with the Bot's name.
  const folder = t('autoCheck.proposal.folder', { folder: folderName || t('autoCheck.folderHome', { name }) })
  return (
    <section aria-label={title} className={styles['card']}>
      <header className={styles['proposal']}>
        <IconTile icon="check" tone="green" />
        <div>
          <strong>{title}</strong>
          <p>{note ? `${folder} · ${note}` : folder}</p>
        </div>
      </header>
      {isPending && draft !== undefined ? (
        <TextArea
          autoFocus
          label={t('autoCheck.commandsLabel')}
          error={isInvalid ? t('autoCheck.commandsInvalid') : undefined}
          rows={3}
          spellCheck={false}
          value={draft}
          onChange={({ target }) => edit(target.value)}
        />
      ) : (
        <ul className={styles['commands']}>{commands.map((command) => <li key={command}><code>{command}</code></li>)}</ul>
      )}
      {isPending ? (
        <>
          <p>{t('autoCheck.proposal.intro')}</p>
          <footer>
            <Button loading={busy} disabled={!peer} onClick={() => void answer(true)}>{t('autoCheck.proposal.accept')}</Button>
            {draft === undefined && <Button variant="secondary" disabled={busy} onClick={() => edit(commands.join('\n'))}>{t('autoCheck.edit')}</Button>}
            <Button variant="ghost" disabled={!peer || busy} onClick={() => void answer(false)}>{t('autoCheck.proposal.decline')}</Button>
          </footer>
        </>
      ) : (
        <footer>
          {status === 'accepted' ? <Chip tone="ok"><Icon name="check" size={12} />{t('autoCheck.proposal.accepted')}</Chip> : <Chip>{t('autoCheck.proposal.declined')}</Chip>}
        </footer>
      )}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </section>
  )
}
