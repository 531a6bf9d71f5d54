/*
 * Shows the activity log with filters for Bot, time and type. `AuditLog` keeps the filters and
 * folds them into one memoized scope; `Log` builds a new `AuditList` for each scope and starts it,
 * and its subscribers draw the counts and the entries. Entries are laid out by day, with repeated
 * ones folded behind the first. The background type swaps the entries for `BackgroundServicesLog`,
 * while the same filters stay in place.
 */
import { useEffect, useMemo, useRef, useState } from 'react'

import type { AuditEntry } from '#contract/audit/entry.ts'
import type { Bot } from '#contract/bots/bot.ts'

import { type BrainPeer, useRpc } from '../base/rpc.ts'
import { useStore } from '../base/stores/store.ts'
import { useToday } from '../common/useToday.ts'
import { Button, IconButton } from '../kit/Button.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { Icon } from '../kit/Icon.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { PageHeading } from '../kit/PageHeading.tsx'
import { pageTone } from '../kit/pageTone.ts'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { Switch } from '../kit/Switch.tsx'
import { useTexts } from '../kit/texts.ts'
import { activityDays } from './activityDays.ts'
import { activityMarks, type ActivityType, activityTypes } from './activityKinds.ts'
import { ActivityRow } from './ActivityRow.tsx'
import styles from './AuditLog.module.css'
import { AuditList } from './auditList.ts'
import { BackgroundServicesLog } from './BackgroundServicesLog.tsx'
import { useAllBots } from './useAllBots.ts'

/**
 * Numbers of days kept as strings, since they serve as select values and as the ends of text keys.
 * `startOf` turns them back into numbers.
 */
const RANGES = ['7', '30', '90', 'all'] as const
type Range = (typeof RANGES)[number]

/**
 * The chosen type is the one filter kept in `localStorage`; the others begin afresh on each mount.
 */
const TYPE_KEY = 'veskbot.activity-type'

export interface AuditLogProps {
  initialBotId?: string | undefined
  /** Tells of one group alone. */
  groupId?: string | undefined
}

/** What all Bots did, and what the person decided about it. */
export function AuditLog({ initialBotId = '', groupId }: AuditLogProps) {
  const { peer } = useRpc()
  const today = useToday()
  // Only the first value counts: a later change of `initialBotId` does not move the filter while
  // the page stays mounted.
  const [botId, setBotId] = useState(initialBotId)
  const [range, setRange] = useState<Range>('7')
  // Passed as a function, not called, so React reads the storage for the initial state and not on
  // each render.
  const [type, setType] = useState(lastType)
  const [showsInternal, setShowsInternal] = useState(false)
  // The identity of this object decides when the list is rebuilt. Without the memo each render
  // would give `Log` a new scope, and with it a new `AuditList`. The empty string that stands for
  // all Bots in the select becomes undefined here.
  const scope = useMemo(
    () => ({ type, showsInternal, botId: botId || undefined, groupId, from: startOf(range, today) }),
    [type, showsInternal, botId, groupId, range, today],
  )
  // Stores and sets together, so the next visit starts with the type last chosen.
  const change = (next: ActivityType): void => {
    localStorage.setItem(TYPE_KEY, next)
    setType(next)
  }
  // Without a peer nothing is drawn, but the filters live above this point and survive until there
  // is one.
  return peer && (
    <Log
      peer={peer}
      scope={scope}
      today={today}
      range={range}
      setBotId={setBotId}
      setRange={setRange}
      setType={change}
      setShowsInternal={setShowsInternal}
    />
  )
}

interface LogProps {
  peer: BrainPeer
  /**
   * `from` is an ISO time, or undefined for no lower limit.
   */
  scope: { type: ActivityType; showsInternal: boolean; botId: string | undefined; groupId: string | undefined; from: string | undefined }
  today: string
  range: Range
  setBotId: (botId: string) => void
  setRange: (range: Range) => void
  setType: (type: ActivityType) => void
  setShowsInternal: (shows: boolean) => void
}

function Log({ peer, scope, today, range, setBotId, setRange, setType, setShowsInternal }: LogProps) {
  const { t } = useTexts()
  const bots = useAllBots()
  const heading = useRef<HTMLHeadingElement>(null)
  // A new peer or scope means a new list, so entries loaded under other filters are not mixed in.
  const list = useMemo(() => new AuditList(peer, scope), [peer, scope])
  // Whatever `start` returns is the effect's cleanup: it runs when another list takes over and
  // when the page goes away.
  useEffect(() => list.start(), [list])
  // Moves the focus to the heading once on arrival, and gives it back on leaving. The heading
  // needs `tabIndex={-1}` to be focusable from code. The empty dependency list matters: with the
  // list as a dependency, each filter change would pull the focus away from the filter.
  useEffect(() => {
    const before = document.activeElement
    heading.current?.focus({ preventScroll: true })
    return () => {
      // Whoever went on by a press elsewhere stays there.
      const isFree = document.activeElement === document.body
      // The element that had the focus may have been removed in the meantime, hence the check that
      // it is still in the document.
      if (isFree && before instanceof HTMLElement && before.isConnected) before.focus()
    }
  }, [])
  const { entries, loading, counts, countsFailed } = useStore(list, (state) => state)
  // Back from undefined to the empty string, which is the value of the option for all Bots.
  const { type, botId = '', groupId, from, showsInternal } = scope
  // The list above is started for this type as well, because the counts in the type select come
  // from it.
  const isBackground = type === 'background'
  // The filter can name a Bot that the map does not hold. It then gets an option of its own,
  // labelled as a deleted Bot, so the select has an entry for its value.
  const isUnknown = botId !== '' && !bots.has(botId)
  return (
    <main className={styles['screen']} style={pageTone('teal')}>
      <header className={styles['header']}>
        <PageHeading ref={heading} tabIndex={-1} icon="audit" tone="teal">{t('audit.title')}</PageHeading>
        <p>{t(groupId ? 'activity.groupScope' : 'activity.note')}</p>
        <div className={styles['filters']}>
          <AppSelect
            hideLabel
            variant="pill"
            label={t('audit.bot')}
            value={botId}
            options={[
              { value: '', label: t('audit.allBots') },
              ...Array.from(bots.values(), ({ id, name, archivedAt }) => ({ value: id, label: archivedAt ? `${name} · ${t('activity.archived')}` : name })),
              ...(isUnknown ? [{ value: botId, label: t('audit.actor.deletedBot') }] : []),
            ]}
            change={setBotId}
          />
          <AppSelect
            hideLabel
            variant="pill"
            label={t('activity.time')}
            value={range}
            options={RANGES.map((value) => ({ value, label: t(`activity.range.${value}`) }))}
            change={(value) => setRange(RANGES.find((known) => known === value) ?? '7')}
          />
          <AppSelect
            hideLabel
            variant="pill"
            label={t('audit.kind')}
            searchPlaceholder={t('combobox.searchCategories')}
            value={type}
            options={activityTypes.map((value) => ({
              value,
              label: `${t(value === 'all' ? 'audit.allTypes' : `activity.kind.${value}`)} · ${counts?.[value] ?? '…'}`,
              muted: counts?.[value] === 0,
              leading: <IconTile {...activityMarks[value]} size="sm" />,
            }))}
            change={(value) => setType(typeOf(value) ?? type)}
          />
          <label className={styles['internal']}>
            <Switch label={t('audit.showInternal')} checked={showsInternal} disabled={isBackground} onCheckedChange={setShowsInternal} />
            {t('audit.showInternal')}
          </label>
          {!isBackground && <span role="status">{t('audit.visibleCount', { count: entries.length })}</span>}
          <IconButton variant="ghost" label={t('activity.refresh')} disabled={loading} onClick={list.refresh}><Icon name="refresh" size={16} /></IconButton>
        </div>
      </header>
      <div className={styles['content']}>
        {countsFailed && <p role="alert">{t('audit.countsError')}</p>}
        {isBackground ? (
          <BackgroundServicesLog key={JSON.stringify(scope)} botId={botId || undefined} groupId={groupId} from={from} bots={bots} />
        ) : (
          <Entries list={list} bots={bots} today={today} />
        )}
      </div>
    </main>
  )
}

function Entries({ list, bots, today }: { list: AuditList; bots: ReadonlyMap<string, Bot>; today: string }) {
  const { t, language } = useTexts()
  const { entries, loading, error, more } = useStore(list, (state) => state)
  // A single id, so opening one row closes the one before, also across days.
  const [openId, setOpenId] = useState<string>()
  // Groups whose repeats are shown, by the id of their last entry. Unlike the rows, several can be
  // unfolded at once.
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>(new Set())
  const days = useMemo(() => activityDays(entries, language, t, today), [entries, language, t, today])
  const row = (entry: AuditEntry) => (
    <ActivityRow
      key={entry.id}
      entry={entry}
      bot={bots.get(entry.botId)}
      isOpen={entry.id === openId}
      toggle={() => setOpenId(entry.id === openId ? undefined : entry.id)}
    />
  )
  // After a failure the error takes this place, and its retry continues with `loadMore` if entries
  // are there or starts over with `refresh` if not. An empty list with `more` set asks to look
  // further instead of saying there is nothing.
  const isEmpty = entries.length === 0 && !loading && !error
  return (
    <>
      {error && <p role="alert" className={styles['failed']}>{t('audit.error')} <Button variant="secondary" disabled={loading} onClick={entries.length > 0 ? list.loadMore : list.refresh}>{t('common.retry')}</Button></p>}
      {days.map(({ label, groups }) => (
        <section key={label} aria-label={label} className={styles['day']}>
          <h2>{label}</h2>
          <ul>
            {groups.map(([first, ...repeats]) => {
              // An empty group draws nothing; past this line `first` is known to exist.
              if (!first) return null
              // New entries come before the others, so the last one names the group for as long as it grows.
              const id = (repeats.at(-1) ?? first).id
              // For the group c, b, a the id is that of a. When d arrives the group is d, c, b, a
              // and the id is the same, so it stays unfolded.
              const isOpen = unfolded.has(id)
              // Builds a new set each time, as React would not notice a change inside the old one.
              const toggle = (): void => setUnfolded(isOpen ? new Set([...unfolded].filter((other) => other !== id)) : new Set([...unfolded, id]))
              // The first entry stays visible, then comes the button, then the repeats as ordinary
              // rows if unfolded. All are siblings in the same list, so the button has to be a
              // list item with a key different from any row's.
              return [
                row(first),
                repeats.length > 0 && (
                  <li key={`${id}/repeats`}>
                    <button type="button" aria-expanded={isOpen} className={styles['repeats']} onClick={toggle}>
                      {t(isOpen ? 'activity.repeatHide' : 'activity.repeatShow', { count: repeats.length })}
                    </button>
                  </li>
                ),
                ...(isOpen ? repeats.map(row) : []),
              ]
            })}
          </ul>
        </section>
      ))}
      {loading && entries.length === 0 && <p role="status">{t('common.loading')}</p>}
      {isEmpty && <SettingsEmpty icon="audit" title={t(more ? 'activity.scanMore' : 'activity.empty')} />}
      {more && !error && <Button variant="secondary" loading={loading} className={styles['more']} onClick={list.loadMore}>{t('activity.more')}</Button>}
      <p className={styles['retention']}>{t('activity.retention')}</p>
    </>
  )
}

/** The beginning of a day: that many days ago, today among them. */
function startOf(range: Range, today: string): string | undefined {
  // No lower limit at all.
  if (range === 'all') return undefined
  const day = new Date(today)
  // The added one counts today as a day. With range 7 and today 10 March, 10 - 7 + 1 gives 4
  // March, and the 4th to the 10th are seven days. `setDate` also copes with results below 1: on 3
  // March 2026 it gets -3 and lands on 25 February.
  day.setDate(day.getDate() - Number(range) + 1)
  return day.toISOString()
}

/**
 * Accepts only known types, so a missing or outdated value from the storage, or a strange one from
 * the select, becomes undefined.
 */
const typeOf = (value: string | null): ActivityType | undefined => activityTypes.find((type) => type === value)
const lastType = (): ActivityType => typeOf(localStorage.getItem(TYPE_KEY)) ?? 'all'
