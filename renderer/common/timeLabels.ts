import type { Language } from '#contract/text/language.ts'
import type { StartupTranslator } from '../base/startup/labels.ts'

const QUIET_MS = 15 * 60_000

export interface MessageTime {
  at: string
  /** When the message before it was sent. */
  previousAt?: string | undefined
  /** It opens its topic. */
  firstTopicMessage?: boolean
  /** As `dayOf` names it. */
  today: string
  language: Language
  t: StartupTranslator
}

/** What stands between two messages that lie apart; nothing between those that follow each other. */
export function messageTimeLabel({ at, previousAt, firstTopicMessage = false, today, language, t }: MessageTime): string | undefined {
  const date = new Date(at)
  if (previousAt !== undefined) {
    const previous = new Date(previousAt)
    if (dayOf(previous) === dayOf(date) && date.getTime() - previous.getTime() < QUIET_MS) return undefined
  }
  const label = dayOf(date) === today ? t('workspace.messageToday', { time: messageClock(date, language) }) : messageDateTime(date, language)
  return firstTopicMessage ? `${label} · ${t('workspace.newTopic')}` : label
}

/** A name for the local day that a moment lies in. */
export const dayOf = (date: Date): string => date.toDateString()

// Making a format takes a hundred times as long as using it.
const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const
const clocks = formats(clock)
const dateTimes = formats({ ...clock, year: 'numeric', month: 'short', day: 'numeric' })

function formats(options: Intl.DateTimeFormatOptions): Readonly<Record<Language, Intl.DateTimeFormat>> {
  return { zh: new Intl.DateTimeFormat('zh', options), en: new Intl.DateTimeFormat('en', options) }
}

const days = formats({ month: 'short', day: 'numeric' })

/** As short as lists need it: the time of today, the day of what is older. */
export const listTime = (date: Date, language: Language, today = dayOf(new Date())): string =>
  (dayOf(date) === today ? clocks : days)[language].format(date)

export const messageClock = (date: Date, language: Language): string => clocks[language].format(date)
export const messageDateTime = (date: Date, language: Language): string => dateTimes[language].format(date)
