/*
 * Offers to allow a website that a sandboxed command was refused. While the retry offer lasts, two
 * links allow the site and run the command again, or dismiss the offer; after that, a single link
 * opens a dialog that only saves the permission for a chosen scope. Both ways go through allow()
 * and share one useAction, so they also share its busy state and its error.
 */
import { useEffect, useState } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { actionError } from '../../common/actionError.ts'
import { failureCode } from '../../common/failureText.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { SegmentedControl } from '../../kit/SegmentedControl.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './notices.module.css'
import type { AgentWarning } from './stepNotices.ts'

export interface BlockedWebsiteProps {
  noticeId: string
  rule: string
  website: NonNullable<NonNullable<AgentWarning['sandbox']>['website']>
}

type Scope = 'bot' | 'group' | 'global'

/**
 * Codes with a text of their own. Two of them lead to the same text, and codes not listed fall
 * back to actionError.
 */
const failures: ReadonlyMap<string, TextKey> = new Map([
  ['website_retry_expired', 'tool.website.retryExpired'],
  ['website_permission_list_full', 'tool.website.full'],
  ['website_permission_scope_changed', 'tool.website.unavailable'],
  ['website_permission_unavailable', 'tool.website.unavailable'],
])

/** Lets the person allow a site that a command could not reach, and run the command again while it still can be. */
export function BlockedWebsite({ noticeId, rule, website: { domain, groupId, retryUntil } }: BlockedWebsiteProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, setError, run } = useAction()
  // The narrowest scope on offer: the group if the notice names one, otherwise the Bot. The dialog
  // sets it against 'global', so 'bot' and 'group' are never offered together.
  const owner: Scope = groupId ? 'group' : 'bot'
  // Also says whether the dialog is open: undefined means closed.
  const [scope, setScope] = useState<Scope>()
  const [saved, setSaved] = useState<{ scope: Scope; isRetried: boolean }>()
  const { isOffered, end } = useRetryOffer(retryUntil)
  const isDisabled = !peer || busy

  // The offer passes retry to have the command run again; the dialog leaves it out, and the key is
  // then absent from the request.
  const allow = (chosen: Scope, retry?: true): void => {
    const save = async (signal: AbortSignal): Promise<void> => {
      const answer = await requirePeer(peer).call('permissions.allowBlockedWebsite', { noticeId, scope: chosen, ...(retry && { retry }) }, { signal })
      // An answer alone is not enough: the domain has to be in the list that comes back, or the
      // save counts as failed and goes through the same error mapping as a failed call.
      if (!answer.network.domains.includes(domain)) throw new Error('Website not saved')
      // Once saved is set, the offer gives way to the link, even if there was time left to retry.
      setSaved({ scope: chosen, isRetried: answer.retryStarted === true })
      setScope(undefined)
    }
    void run(save, (failure) => {
      const code = failureCode(failure)
      // Too late to retry: ending the offer brings back the plain link, with the error shown
      // beneath it, and the site can still be allowed from there.
      if (code === 'website_retry_expired') end()
      return failures.get(code) ?? actionError(failure)
    })
  }
  // The offer ends only when the dismissal has got through; after a failure it stays, with the
  // error.
  const decline = async (): Promise<void> => {
    const answer = await run((signal) => requirePeer(peer).call('permissions.allowBlockedWebsite', { noticeId, scope: owner, retry: 'dismiss' }, { signal }))
    if (answer) end()
  }

  if (isOffered && !saved) {
    return (
      <div className={styles['offer']}>
        <p>{t(rule === 'proxy_denied' ? 'tool.website.retryRan' : 'tool.website.retryHelp')}</p>
        <button type="button" className={styles['link']} disabled={isDisabled} onClick={() => allow(owner, true)}>{t('tool.website.retryConfirm', { domain })}</button>
        <button type="button" className={styles['link']} disabled={isDisabled} onClick={() => void decline()}>{t('tool.website.retrySkip')}</button>
        {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
      </div>
    )
  }
  // Clears an error left by an earlier attempt, which the dialog would otherwise show at once, and
  // starts from the scope saved last, if there is one.
  const open = (): void => {
    setError(undefined)
    setScope(saved?.scope ?? owner)
  }
  return (
    <>
      <button type="button" className={styles['link']} disabled={isDisabled} onClick={open}>
        {t(saved ? (saved.isRetried ? 'tool.website.retryStarted' : 'tool.website.saved') : 'tool.website.add', { domain })}
      </button>
      {scope ? (
        <Overlay
          title={t('tool.website.title')}
          icon="globe"
          tone="green"
          busy={busy}
          close={() => setScope(undefined)}
          problem={error && t(error)}
          action={<Button loading={busy} disabled={!peer} onClick={() => allow(scope)}>{t('tool.website.confirm')}</Button>}
        >
          <p><strong>{domain}</strong></p>
          <SegmentedControl
            label={t('tool.website.scope')}
            value={scope}
            options={[owner, 'global' as const].map((value) => ({ value, label: t(`tool.website.${value}`) }))}
            onValueChange={setScope}
          />
          <p>{t(`tool.website.${scope}Help`)}</p>
        </Overlay>
      ) : (
        error && <p role="alert" className={styles['error']}>{t(error)}</p>
      )}
    </>
  )
}

/** Whether the stopped step can still be made again. */
function useRetryOffer(until: string | undefined): { isOffered: boolean; end: () => void } {
  // Without a deadline, or with one already past, the offer is over from the first render and does
  // not flash up.
  const [isOver, setOver] = useState(() => until === undefined || Date.parse(until) <= Date.now())
  useEffect(() => {
    if (until === undefined) return
    // The deadline can pass between render and effect, hence the floor of 0: 5 seconds left gives
    // 5000, 2 seconds late gives 0 and not -2000.
    const timer = setTimeout(() => setOver(true), Math.max(0, Date.parse(until) - Date.now()))
    return () => clearTimeout(timer)
  }, [until])
  return { isOffered: !isOver, end: () => setOver(true) }
}
