/*
 * Lists lasting grants and lets the person revoke each of them. useGrants loads them for one Bot
 * or, without an id, for all, and also gives the paging, the error and the revoking; this
 * component turns each grant into a row. An error does not replace rows that are already there,
 * and the empty text appears only for a loaded, empty list without an error.
 */
import { useRef } from 'react'

import { useRpc } from '../base/rpc.ts'
import { useWorkspace } from '../base/workspace.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { categoryLooks } from './categories.ts'
import styles from './Grants.module.css'
import { grantText } from './grantText.ts'
import { useGrants } from './useGrants.ts'

/** What is allowed for good, each with a way to take it back. For all Bots it says whose each is. */
export function Grants({ botId }: { botId?: string }) {
  const t = useT()
  const { peer } = useRpc()
  const bots = useWorkspace((workspace) => workspace.bots)
  // Points to the element around the list. Its tabIndex of -1 lets code focus it without making it
  // a stop for the Tab key.
  const list = useRef<HTMLDivElement>(null)
  const { items, hasMore = false, error, busy, reload, more, revoke } = useGrants(botId)

  const takeBack = async (id: string): Promise<void> => {
    // The pressed button goes away, and the keyboard must not begin at the top again.
    if (await revoke(id)) list.current?.focus({ preventScroll: true })
  }
  return (
    <div ref={list} tabIndex={-1} className={styles['grants']}>
      <SettingsSection title={t('panel.grants')}>
        {items?.map((grant) => {
          const { title, place } = grantText(grant, t)
          const { name, tone } = categoryLooks[grant.category]
          // Looked up only when all Bots are listed. For a single Bot, or one that is no longer in
          // the workspace, this is undefined, and the note leaves it out and begins with the kind
          // of scope.
          const owner = botId === undefined ? bots.find(({ id }) => id === grant.botId)?.name : undefined
          return (
            <SettingsRow
              key={grant.id}
              icon={name}
              tone={tone}
              label={<span className={styles['title']}>{title}</span>}
              note={[owner, t(`permissions.grant.${grant.scope.kind}`), place].filter(Boolean).join(' · ')}
            >
              <Button variant="ghost" aria-label={t('permissions.revokeNamed', { name: title })} disabled={!peer || busy} onClick={() => void takeBack(grant.id)}>
                {t('permissions.revoke')}
              </Button>
            </SettingsRow>
          )
        })}
        {items?.length === 0 && !error && <SettingsEmpty icon="shield" title={t('permissions.noGrants')} body={t('permissions.noGrantsNote')} />}
        {error && (
          <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>
            {t('permissions.grantsError')}
          </SettingsLine>
        )}
        {hasMore && <SettingsLine action={<Button variant="ghost" onClick={more}>{t('permissions.loadMore')}</Button>} />}
      </SettingsSection>
    </div>
  )
}
