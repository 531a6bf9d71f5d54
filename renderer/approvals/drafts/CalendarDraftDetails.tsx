/*
 * Lays out a parsed calendar event as labelled rows, to be read before it is created. With a known
 * zone the times go through `calendarTimeLabel`; otherwise they are written in this computer's
 * zone, which is named behind them. An empty location still gets a row with a dash, while empty
 * notes get none.
 */
import type { CalendarDraftContent } from '#contract/drafts/draft.ts'
import type { Language } from '#contract/text/language.ts'

import { useTexts } from '../../kit/texts.ts'
import styles from '../ApprovalCard.module.css'
import { calendarTimeLabel } from './calendarTimeLabel.ts'

export interface CalendarDraftDetailsProps {
  event: CalendarDraftContent
  calendarName?: string | undefined
  /** The calendar's own; without it the times are this computer's. */
  timeZone?: string | undefined
}

export function CalendarDraftDetails({ event, calendarName, timeZone }: CalendarDraftDetailsProps) {
  const { language, t } = useTexts()
  const { calendarId, title, allDay, location, notes } = event
  // A given name wins; otherwise the id is shown in short form, and without either it is the
  // default calendar.
  const calendar = calendarName ?? (calendarId ? `${t('draft.calendar.unnamed')} · ${shortened(calendarId)}` : t('draft.calendar.default'))
  const time = timeZone ? [event.start, event.end].map((at) => calendarTimeLabel(at, timeZone, language)).join(' – ') : localTimes(event, language)
  const rows = [
    ['draft.calendar.calendar', calendar],
    ['draft.calendar.event', title],
    ['draft.calendar.time', allDay ? `${time} · ${t('draft.calendar.allDay')}` : time],
    ['draft.calendar.location', location || '—'],
    ...(notes ? [['draft.calendar.notes', notes] as const] : []),
  ] as const
  return (
    <dl className={styles['facts']}>
      {rows.map(([label, value]) => (
        <div key={label}><dt>{t(label)}</dt><dd data-own-lines>{value}</dd></div>
      ))}
    </dl>
  )
}

/**
 * Up to 16 characters stay whole; `abcdefghijklmnopqrst`, with 20, becomes `abcdefgh…qrst`.
 */
const shortened = (id: string): string => (id.length > 16 ? `${id.slice(0, 8)}…${id.slice(-4)}` : id)

function localTimes({ start, end }: CalendarDraftContent, language: Language): string {
  const format = new Intl.DateTimeFormat(language, { dateStyle: 'medium', timeStyle: 'long' })
  return `${format.format(new Date(start))} – ${format.format(new Date(end))} (${format.resolvedOptions().timeZone})`
}
