/*
 * Renders one audit entry as a button line with icon, time, actor, summary and result, and below
 * it the details when open. The parent owns the open state, so the row only reports presses
 * through `toggle`. The details are mounted while the row is open and hold the facts, the way to
 * the chat and, for finished commands, the run log. Names come from one helper, so the line and
 * the facts agree on who acted.
 */
import { useId } from 'react'

import type { AuditEntry } from '#contract/audit/entry.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { Translator } from '#contract/text/translator.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspaceSource } from '../base/workspace.ts'
import { messageClock, messageDateTime } from '../common/timeLabels.ts'
import { useAction } from '../common/useAction.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { useTexts } from '../kit/texts.ts'
import { RunLogButton } from '../messages/log/RunLogViewer.tsx'
import { auditFacts } from '../wording/audit/facts.ts'
import { auditResult } from '../wording/audit/result.ts'
import { auditSummary } from '../wording/audit/summary.ts'
import { activityGroup, activityMarks } from './activityKinds.ts'
import styles from './AuditLog.module.css'
import { viewOfEntry } from './openEntry.ts'

export interface ActivityRowProps {
  entry: AuditEntry
  /** Missing once it is deleted. */
  bot: Bot | undefined
  /**
   * Held by the parent, which is how `AuditLog` keeps a single row open at a time.
   */
  isOpen: boolean
  toggle: () => void
}

/** One line of the log, which opens to tell more. */
export function ActivityRow({ entry, bot, isOpen, toggle }: ActivityRowProps) {
  const { t, language } = useTexts()
  // Ties the button to its details through `aria-controls`. The container is rendered even when
  // closed, so the id has a target in both states.
  const details = useId()
  const group = activityGroup(entry)
  const { icon, tone } = activityMarks[group]
  const { text, tone: resultTone } = auditResult(entry, t)
  // For an entry by the user, the system or the phone this is not the Bot's name, even if the Bot
  // exists. The avatar is left out in the same cases, while the summary still receives the Bot's
  // name.
  const name = actorName(entry, bot, t)
  const summary = auditSummary(entry, t, bot?.name)
  // Used for the readable labels only; the `dateTime` attribute takes the entry's own string.
  const at = new Date(entry.at)
  return (
    <li className={styles['entry']} data-open={isOpen || undefined}>
      <button type="button" aria-expanded={isOpen} aria-controls={details} className={styles['line']} onClick={toggle}>
        <IconTile icon={icon} tone={tone} size="sm" title={t(`activity.kind.${group}`)} />
        <time dateTime={entry.at} title={messageDateTime(at, language)}>{messageClock(at, language)}</time>
        <span className={styles['actor']}>
          {bot && !isByOthers(entry) && <BotAvatar bot={bot} size={18} label="" />}
          <span title={name}>{name}</span>
        </span>
        <span title={summary} className={styles['what']}>{summary}</span>
        <span data-tone={resultTone} className={styles['result']}>{text}</span>
        <Icon name="chevronRight" size={14} className={styles['chevron']} />
      </button>
      <div id={details} hidden={!isOpen}>{isOpen && <Details entry={entry} name={name} summary={summary} />}</div>
    </li>
  )
}

/**
 * Mounted on opening and unmounted on closing, so the busy state and an error from an earlier
 * attempt to open the chat do not outlive the open row.
 */
function Details({ entry, name, summary }: { entry: AuditEntry; name: string; summary: string }) {
  const { t } = useTexts()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const workspace = useWorkspaceSource()
  const { busy, error, run } = useAction()
  // The footer needs a `runId`, since an entry without a run has no chat to go to. The log button
  // also needs a `toolCallId` and the kind 'exec.finished'.
  const { runId, kind, detail: { toolCallId } } = entry
  const facts = auditFacts(entry, name, t)
  const open = async (): Promise<void> => {
    // `getSnapshot` reads the workspace at the moment of the press, so the chat is looked up in
    // its current state. `requirePeer` is called inside the action and not before it.
    const view = await run((signal) => viewOfEntry(requirePeer(peer), entry, signal, workspace.getSnapshot()), () => 'activity.chatUnavailable')
    // Without a view the person stays on the log, with no navigation.
    if (view) navigate(view)
  }
  return (
    <div className={styles['details']}>
      <p>{summary}</p>
      {facts.length > 0 ? (
        <dl>{facts.map(({ label, value }) => <div key={label}><dt>{label}</dt><dd>{value}</dd></div>)}</dl>
      ) : (
        <p>{t('activity.noFacts')}</p>
      )}
      {runId && (
        <footer>
          <Button variant="secondary" disabled={!peer} loading={busy} onClick={() => void open()}>{t('activity.openChat')}</Button>
          {kind === 'exec.finished' && toolCallId && <RunLogButton runId={runId} toolCallId={toolCallId} command={summary} />}
        </footer>
      )}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </div>
  )
}

/** The person or the system did it, though it is about a Bot. */
const isByOthers = ({ detail: { actor } }: AuditEntry): boolean => actor === 'user' || actor === 'system' || actor === 'phone'

/**
 * The three actors tested here must stay the same as in `isByOthers`; otherwise a row could show a
 * Bot's avatar beside the name of the user. Anything else counts as done by the Bot, or by a
 * deleted one if the Bot is missing.
 */
function actorName({ detail: { actor } }: AuditEntry, bot: Bot | undefined, t: Translator): string {
  if (actor === 'user' || actor === 'system' || actor === 'phone') return t(`audit.actor.${actor}`)
  return bot?.name ?? t('audit.actor.deletedBot')
}
