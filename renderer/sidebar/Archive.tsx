/*
 * Shows the archived Bots and groups, to be restored or deleted for good. `Archive` draws the
 * entry while the workspace counts any, and mounts `ArchiveList` when it is clicked, so each
 * opening reads afresh. The list reads Bots page by page and groups all together, and sends its
 * later calls through one `useAction`, whose `busy` disables the buttons meanwhile. Deletion goes
 * through `ArchiveDialog`, and its row leaves the list once that is done.
 */
import { type ReactNode, useEffect, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { readUpTo } from '../base/stores/readUpTo.ts'
import { useWorkspace } from '../base/workspace.ts'
import { useAction } from '../common/useAction.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { Button, IconButton } from '../kit/Button.tsx'
import { AppDialog } from '../kit/dialog/AppDialog.tsx'
import { Icon } from '../kit/Icon.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { useT } from '../kit/texts.ts'
import styles from './Archive.module.css'
import { ArchiveDialog, type ArchiveDialogProps } from './dialogs/ArchiveDialog.tsx'

/**
 * A full page means that more may follow. With exactly 50 Bots the button for more still appears,
 * and the next page comes back empty and removes it.
 */
const PAGE = 50
const KEPT_DAYS = 30
const DAY_MS = 86_400_000

/** Leads from the end of the list to the Bots and groups that left it, if there are any. */
export function Archive() {
  const t = useT()
  const count = useWorkspace(({ archivedCount }) => archivedCount)
  // Kept apart from `count`, so an open list stays when its last entry has gone and the button
  // with it.
  const [open, setOpen] = useState(false)
  return (
    <>
      {count > 0 && (
        <button type="button" aria-haspopup="dialog" className={styles['entry']} onClick={() => setOpen(true)}>
          <Icon name="archive" size={14} />
          {t('workspace.archivedCount', { count })}
        </button>
      )}
      {open && <ArchiveList close={() => setOpen(false)} />}
    </>
  )
}

function ArchiveList({ close }: { close: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const { busy, error, run } = useAction()
  // Undefined until the first page is there, which tells loading from an empty archive.
  const [bots, setBots] = useState<readonly Bot[]>()
  const [groups, setGroups] = useState<readonly Group[]>([])
  const [hasMore, setHasMore] = useState(false)
  // The Bot or group whose deletion is being confirmed; the dialog stands as long as this is set.
  const [doomed, setDoomed] = useState<ArchiveDialogProps['target']>()
  const [failed, setFailed] = useState(false)
  const [hasRestored, setRestored] = useState(false)
  // The time of opening, read once, so that the days left don't change between two renders of the
  // same list.
  const [openedAt] = useState(Date.now)
  useEffect(() => {
    const reading = new AbortController()
    const add = (page: readonly Bot[]): void => {
      setBots(page)
      setHasMore(page.length === PAGE)
    }
    const { signal } = reading
    // A rejection after an abort comes from closing the list or changing the peer, and is no
    // failure to show.
    peer?.call('bots.archived', { limit: PAGE }, { signal }).then(add, () => setFailed(!signal.aborted))
    // Groups have no upper bound here, and so no button for more. If one of the two reads fails,
    // the rows of the other are still shown beside the error.
    if (peer) readUpTo<Group>(Infinity, (last, limit) => peer.call('groups.list', { archived: true, before: last?.id, limit }, { signal })).then(setGroups, () => setFailed(!signal.aborted))
    return () => reading.abort()
  }, [peer])

  const readMore = async (known: readonly Bot[]): Promise<void> => {
    // The last Bot still in the list marks where the next page begins. If all of them were deleted
    // there is no mark, and reading starts from the top again.
    const page = await run(() => requirePeer(peer).call('bots.archived', { before: known.at(-1)?.id, limit: PAGE }))
    if (!page) return
    setBots([...known, ...page])
    setHasMore(page.length === PAGE)
  }
  const restore = async (botId: string): Promise<void> => {
    if (!(await run(() => requirePeer(peer).call('bots.restore', { botId })))) return
    // A restored Bot can be talked to at once, so the list closes and its chat opens. When the
    // call yields nothing, the list stays.
    close()
    navigate({ name: 'chat', botId })
  }
  const restoreGroup = async (groupId: string): Promise<void> => {
    if (!(await run(() => requirePeer(peer).call('groups.restore', { groupId })))) return
    // Unlike a Bot, a restored group leaves the list open: its row goes, and a note about its
    // state appears.
    setGroups((known) => known.filter(({ id }) => id !== groupId))
    setRestored(true)
  }
  return (
    <>
      <AppDialog title={t('workspace.archived')} mark={{ icon: 'archive', tone: 'orange' }} busy={busy} close={close}>
        {bots?.length === 0 && groups.length === 0 && <p>{t('workspace.archivedBotsEmpty')}</p>}
        {bots && bots.length > 0 && <p className={styles['hint']}>{t('workspace.archivedBotsHint')}</p>}
        <ul className={styles['list']}>
          {bots?.map((bot) => (
            <ArchivedRow
              key={bot.id}
              name={bot.name}
              note={t('workspace.autoDeleteDays', { days: daysLeft(bot, openedAt) })}
              avatar={<BotAvatar bot={bot} size={32} label="" />}
              busy={busy}
              isLate={daysLeft(bot, openedAt) === 0}
              onRestore={() => void restore(bot.id)}
              onDelete={() => setDoomed({ botId: bot.id, name: bot.name })}
            />
          ))}
          {groups.map(({ id, name }) => (
            <ArchivedRow
              key={id}
              name={name}
              avatar={<IconTile icon="users" tone="teal" />}
              busy={busy}
              onRestore={() => void restoreGroup(id)}
              onDelete={() => setDoomed({ groupId: id, name })}
            />
          ))}
        </ul>
        {hasRestored && <p role="status" className={styles['hint']}>{t('group.restoredPaused')}</p>}
        {!bots && !failed && <p role="status">{t('common.loading')}</p>}
        {bots && hasMore && <Button variant="ghost" disabled={busy} onClick={() => void readMore(bots)}>{t('workspace.more')}</Button>}
        {(failed || error) && <p role="alert" className={styles['error']}>{t(error ?? 'workspace.failed')}</p>}
      </AppDialog>
      {doomed && (
        <ArchiveDialog
          forGood
          target={doomed}
          close={() => setDoomed(undefined)}
          onDone={() => {
            // A target has either a `groupId` or a `botId`, which decides the list that loses the
            // row.
            if ('groupId' in doomed) setGroups((known) => known.filter(({ id }) => id !== doomed.groupId))
            else setBots((known) => known?.filter(({ id }) => id !== doomed.botId))
          }}
        />
      )}
    </>
  )
}

/** Until it goes for good. */
function daysLeft({ archivedAt }: Bot, now: number): number {
  // Without a date the Bot counts as archived just now, with the full 30 days.
  const since = archivedAt ? Date.parse(archivedAt) : now
  // A day that has begun counts as whole: 29.5 days after archiving, -29.5 + 30 = 0.5 becomes 1.
  // After 31 days, -1 becomes 0, and the row can no longer be restored.
  return Math.max(0, Math.ceil((since - now) / DAY_MS + KEPT_DAYS))
}

interface ArchivedRowProps {
  name: string
  note?: string
  /** It can't come back any more. */
  isLate?: boolean
  avatar: ReactNode
  busy: boolean
  onRestore: () => void
  onDelete: () => void
}

/**
 * `isLate` blocks restoring alone, so deletion stays possible, while `busy` blocks both. Rows of
 * groups pass neither `note` nor `isLate`, and so show no countdown.
 */
function ArchivedRow({ name, note, isLate = false, avatar, busy, onRestore, onDelete }: ArchivedRowProps) {
  const t = useT()
  return (
    <li>
      {avatar}
      <span title={name} className={styles['name']}>
        {name}
        {note && <small>{note}</small>}
      </span>
      <Button variant="secondary" disabled={busy || isLate} onClick={onRestore}>{t('workspace.restoreBot')}</Button>
      <IconButton variant="ghost" label={`${t('workspace.deletePermanently')}: ${name}`} title={t('workspace.deletePermanently')} disabled={busy} onClick={onDelete}>
        <Icon name="trash" size={16} />
      </IconButton>
    </li>
  )
}
