/*
 * Shows a draft that waits to be sent, lets a person load, edit, send or discard it, and turns
 * into a result once it no longer waits. `useDraft` holds the status, the loaded content and the
 * edits; the card derives from them what is valid and which of its two forms to show. Content has
 * to be loaded before Send is enabled. A calendar draft holds its event as JSON, which is parsed
 * here and shown as rows, without an edit button.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'
import { type CalendarDraftContent, CalendarDraftContentSchema, DraftContentSchema, type DraftMetadata } from '#contract/drafts/draft.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import { toolDisplayName, toolNameKey } from '#contract/tools/names.ts'

import { ApprovalExplanation } from '../../common/ApprovalExplanation.tsx'
import { useNow } from '../../common/useNow.ts'
import { Button } from '../../kit/Button.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useT, useTexts } from '../../kit/texts.ts'
import { approvalDeadline } from '../../wording/approvalDeadline.ts'
import { approvalExplanation } from '../../wording/approvalExplanation.ts'
import styles from '../ApprovalCard.module.css'
import { ApprovalResult } from '../ApprovalResult.tsx'
import { Answers, CardHeader } from '../cardParts.tsx'
import { CalendarDraftDetails } from './CalendarDraftDetails.tsx'
import { useDraft } from './useDraft.ts'

export interface DraftCardProps {
  approval: Approval
  draft: DraftMetadata
  refresh: () => Promise<unknown>
  inbox: boolean
}

/** What a Bot would send out in somebody's name. It is read first, and changed if need be, and then sent or thrown away. */
export function DraftCard({ approval, draft, refresh, inbox }: DraftCardProps) {
  const t = useT()
  const isCalendar = draft.operation === 'calendar_create'
  const conversationId = approval.conversationId ?? ''
  const { status, loaded, edited, error, busy, ...inHand } = useDraft(approval, conversationId, refresh)
  const [rememberTarget, setRememberTarget] = useState(false)
  // The approval comes from the parent and the status from the hook; either may hear of an answer
  // first, so both have to say pending.
  const isAsked = approval.status === 'pending' && status === 'pending'
  const deadline = approvalDeadline(approval, useNow(isAsked))
  const isActive = isAsked && !deadline.expired
  // An effect event calls the latest `refresh` without making it a dependency, so a new function
  // from the parent sets nothing off. It runs when the deadline passes, or on mount if it already
  // has.
  const readAtEnd = useEffectEvent(() => void refresh().catch(() => {}))
  useEffect(() => {
    if (deadline.expired) readAtEnd()
  }, [deadline.expired])

  // Edits win over the loaded text even when everything was deleted, since `??` passes over just
  // null and undefined.
  const content = edited ?? loaded?.content
  const event = isCalendar && content !== undefined ? parseEvent(content) : undefined
  // Missing content is unread, not invalid. A calendar draft has to pass twice: as draft content
  // and as an event that parses.
  const isInvalid = content !== undefined && (!DraftContentSchema.safeParse(content).success || (isCalendar && !event))
  // While the draft can be answered, what is wrong with its text now outranks an earlier error.
  const problem = isInvalid && isActive ? 'invalid' : error
  const errorText = problem && (isCalendar ? `draft.calendar.error.${problem}` as const : `draft.error.${problem}` as const)
  if (!isActive) {
    // A status still pending at this point is shown as expired, as when the deadline passes before
    // the hook hears of it.
    const shown = status === 'pending' ? 'expired' : status
    // The end isn't known in these cases, so a button asks again. It loads the draft rather than
    // the status alone, so one that turns out to be pending comes back with its content.
    const isOpen = shown === undefined || shown === 'unknown' || shown === 'sending'
    const outcome: TextKey = shown === undefined ? 'common.loading' : isCalendar ? `draft.calendar.status.${shown}` : `draft.status.${shown}`
    return (
      <ApprovalResult result={approval} botId={approval.botId} outcome={{ text: t(outcome), isGood: shown === 'sent' }}>
        {errorText && <span role="alert">{t(errorText)}</span>}
        {isOpen && (
          <button type="button" className={styles['link']} disabled={busy || !conversationId} onClick={() => void inHand.load()}>
            {t(isCalendar ? 'draft.calendar.check' : 'draft.check')}
          </button>
        )}
      </ApprovalResult>
    )
  }
  const canRememberTarget = draft.identity === 'bot' && draft.canRememberTarget
  // Loaded content goes along even if unedited, but not when the draft isn't editable. A bot's
  // draft with 'Hello all' typed and the box ticked gives `{ content: 'Hello all', rememberTarget:
  // true }`; a user's draft that can't be edited gives `{}`.
  const send = () => inHand.send({
    ...(draft.editable && content !== undefined && { content }),
    ...(canRememberTarget && { rememberTarget }),
  })
  // The edit button toggles by what it passes on: the current content starts the editing, and
  // undefined drops the edits, so that the loaded text shows again.
  return (
    <>
      {!inbox && <CardHeader icon={isCalendar ? 'calendar' : 'send'} title={t(isCalendar ? 'draft.calendar.title' : 'draft.title')} />}
      {!isCalendar && <Destination approval={approval} draft={draft} />}
      {draft.identity === 'user' && (
        <p className={styles['caution']}>
          {isCalendar ? t('draft.calendar.userNote', { name: loaded?.calendarName ?? t('draft.calendar.unnamed') }) : t('draft.userNote')}
        </p>
      )}
      {!conversationId && <p role="alert" className={styles['note']}>{t(isCalendar ? 'draft.calendar.error.unavailable' : 'draft.error.unavailable')}</p>}
      {content === undefined && (
        <div className={styles['scope']}>
          <p className={styles['note']}>{t('draft.reviewFirst')}</p>
          <Button variant="secondary" loading={busy} disabled={!conversationId} onClick={() => void inHand.load()}>
            {t(isCalendar ? 'draft.calendar.view' : 'draft.view')}
          </Button>
        </div>
      )}
      {event && <CalendarDraftDetails event={event} calendarName={loaded?.calendarName} timeZone={loaded?.calendarTimeZone} />}
      {!isCalendar && content !== undefined && (
        edited === undefined
          ? <pre tabIndex={0} aria-label={t('draft.content')} className={styles['letter']}>{content}</pre>
          : <TextArea label={t('draft.content')} hideLabel autoFocus readOnly={busy} className={styles['editor']} value={edited} onChange={({ target }) => inHand.edit(target.value)} />
      )}
      <ApprovalExplanation {...approvalExplanation(approval, t)} collapsedTitle={t('approval.whyAsk')} />
      {canRememberTarget && (
        <label className={styles['check']}>
          <input type="checkbox" checked={rememberTarget} disabled={busy} onChange={({ target }) => setRememberTarget(target.checked)} />
          {t('draft.remember')}
        </label>
      )}
      <Answers busy={busy} error={errorText} check={inHand.check} deadline={deadline} deny={{ label: t(isCalendar ? 'draft.calendar.discard' : 'draft.discard'), run: inHand.discard }}>
        {!isCalendar && draft.editable && (
          <Button variant="secondary" disabled={content === undefined} aria-disabled={busy} onClick={() => inHand.edit(edited === undefined ? content : undefined)}>
            {t(edited === undefined ? 'draft.edit' : 'draft.doneEdit')}
          </Button>
        )}
        <Button disabled={content === undefined || isInvalid} aria-disabled={busy} onClick={() => void send()}>
          {t(isCalendar ? 'draft.calendar.create' : 'draft.send')}
        </Button>
      </Answers>
    </>
  )
}

/** Where it goes, in whose name, and by which tool. */
function Destination({ approval, draft: { connectorName, target, identity, tool } }: Pick<DraftCardProps, 'approval' | 'draft'>) {
  const { language, t } = useTexts()
  // A tool without a known name appears under its raw identifier.
  const knownName = toolNameKey(tool) === 'tool.unknown' ? tool : toolDisplayName(tool, t)
  const rows = [
    ['draft.target', [connectorName, target].filter(Boolean).join(' · ')],
    ['draft.identity', t(`draft.${identity}`)],
    ['draft.tool', approval.connectorCall?.label?.[language] ?? knownName],
  ] as const
  return (
    <dl className={styles['facts']}>
      {rows.map(([label, value]) => <div key={label}><dt>{t(label)}</dt><dd>{value}</dd></div>)}
    </dl>
  )
}

/**
 * Text that is not JSON makes `JSON.parse` throw, and JSON of the wrong shape leaves `data`
 * undefined, so both come out as undefined.
 */
function parseEvent(content: string): CalendarDraftContent | undefined {
  try {
    return CalendarDraftContentSchema.safeParse(JSON.parse(content)).data
  } catch {
    return undefined
  }
}
