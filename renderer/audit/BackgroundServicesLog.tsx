/*
 * Lists commands that Bots left in the background, split into running and ended. Both lists are
 * loaded side by side for the same scope, so that both tabs can show a count, while one of them is
 * drawn. Each row names the Bot, links to the conversation it came from where that is known, and
 * hands the command to a `CommandCard`, whose changes flow back into the list through `take`.
 */
import { useEffect, useMemo, useState } from 'react'

import type { BackgroundCommandRecord } from '#contract/execution/backgroundCommand.ts'
import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../base/navigation.ts'
import { type BrainPeer, useRpc } from '../base/rpc.ts'
import { useStore } from '../base/stores/store.ts'
import { useNow } from '../common/useNow.ts'
import { CommandCard } from '../execution/commands/CommandCard.tsx'
import { BotAvatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { useTexts } from '../kit/texts.ts'
import styles from './AuditLog.module.css'
import { placeLabel, serviceDuration, serviceEnding, ServicesList, type ServicesScope } from './backgroundServices.ts'

/**
 * These values are at once tab values, keys of `lists` and `counts`, and parts of the text keys,
 * so a new view needs all of them.
 */
const VIEWS = ['running', 'ended'] as const

interface Props extends ServicesScope {
  bots: ReadonlyMap<string, Bot>
}

/** What Bots left running, and what came of what they had left. */
export const BackgroundServicesLog = (props: Props) => {
  // `Services` needs a peer for its lists, so it is mounted only once there is one.
  const { peer } = useRpc()
  return peer && <Services {...props} peer={peer} />
}

function Services({ peer, bots, botId, groupId, from }: Props & { peer: BrainPeer }) {
  const { t } = useTexts()
  // `AuditLog` gives this component a key made from its scope, so a changed filter mounts it anew
  // and returns to the running view.
  const [view, setView] = useState<(typeof VIEWS)[number]>('running')
  // Depends on the single values and not on an object holding them, which would be new on each
  // render and rebuild both lists.
  const lists = useMemo(() => {
    const scope = { botId, groupId, from }
    return { running: new ServicesList(peer, scope, 'running'), ended: new ServicesList(peer, scope, 'ended') }
  }, [peer, botId, groupId, from])
  // Starts both lists, not just the visible one, and ends both when the scope or the peer changes
  // or the log is left.
  useEffect(() => {
    const ends = [lists.running.start(), lists.ended.start()]
    return () => ends.forEach((end) => end())
  }, [lists])
  // Both lists are subscribed to by name, which keeps the number of hooks the same whichever view
  // is chosen.
  const counts = { running: useStore(lists.running, countOf), ended: useStore(lists.ended, countOf) }
  const { rows, loading, error, more } = useStore(lists[view], (state) => state)
  return (
    <>
      <p>{t('backgroundLog.note')}</p>
      <SegmentedControl
        label={t('backgroundLog.views')}
        value={view}
        options={VIEWS.map((value) => ({ value, label: [t(`backgroundLog.${value}`), counts[value]].filter(Boolean).join(' · ') }))}
        onValueChange={setView}
      />
      <section aria-label={t(`backgroundLog.${view}`)} aria-busy={loading} className={styles['services']}>
        {rows.map((row) => <Service key={row.id} row={row} bot={bots.get(row.botId)} onChange={lists[view].take} />)}
        {loading && rows.length === 0 && <p role="status">{t('common.loading')}</p>}
        {error && <p role="alert" className={styles['failed']}>{t('backgroundLog.error')} <Button variant="secondary" onClick={() => void lists[view].load(rows.length > 0)}>{t('common.retry')}</Button></p>}
        {rows.length === 0 && !loading && !error && <SettingsEmpty icon="server" title={t(`backgroundLog.${view}Empty`)} />}
      </section>
      {more && !error && <Button variant="secondary" loading={loading} className={styles['more']} onClick={() => void lists[view].load(true)}>{t('activity.more')}</Button>}
    </>
  )
}

/**
 * Counts what is loaded: 20 rows with more to come give 20+, and 3 rows without more give 3. No
 * rows give an empty string, which the tab label filters out together with its separator.
 */
const countOf = ({ rows, more }: { rows: readonly unknown[]; more: boolean }): string => (rows.length > 0 ? `${rows.length}${more ? '+' : ''}` : '')

function Service({ row, bot, onChange }: { row: BackgroundCommandRecord; bot: Bot | undefined; onChange: ServicesList['take'] }) {
  const { t } = useTexts()
  const { navigate } = useNavigation()
  const isRunning = row.status === 'running'
  // The clock matters only for a command without an end.
  const now = useNow(isRunning)
  const { botId, groupId, conversationId, place, startedAt, endedAt } = row
  const name = bot?.name ?? t('audit.actor.deletedBot')
  // Milliseconds from the start to the end, or to now while `endedAt` is missing. A start at
  // 08:00:00 and an end at 08:01:30 give 90000.
  const duration = serviceDuration((endedAt ? Date.parse(endedAt) : now) - Date.parse(startedAt), t)
  const open = (): void => {
    // The button appears only with a `conversationId`, but the check is still needed here to
    // narrow the type.
    if (!conversationId) return
    // A topic opens in the Bot's own chat, even if the row has a group. Otherwise the group's chat
    // opens, at the thread if the place is one. With neither a topic nor a group, nothing happens.
    if (place?.kind === 'topic') navigate({ name: 'chat', botId, topicId: conversationId })
    else if (groupId) navigate({ name: 'chat', groupId, ...(place?.kind === 'thread' && { threadId: conversationId }) })
  }
  return (
    <article aria-label={row.command}>
      <header>
        {bot && <BotAvatar bot={bot} size={18} label="" />}
        <strong>{name}</strong>
        {place && conversationId ? (
          <button type="button" title={t('backgroundLog.place.go')} onClick={open}>{placeLabel(row, t)}</button>
        ) : (
          <span>{placeLabel(row, t)}</span>
        )}
        <span>{t(isRunning ? 'backgroundLog.uptime' : 'backgroundLog.ranFor', { duration })}</span>
      </header>
      <ul><CommandCard command={row} onChange={onChange} /></ul>
      {!isRunning && <p>{serviceEnding(row, name, t)}</p>}
    </article>
  )
}
