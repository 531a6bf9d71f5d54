import type { Bot } from '#contract/bots/bot.ts'
import { contextOf } from '#platform/agent/context.ts'
import type { Session } from '#platform/agent/session.ts'

/**
 * The system prompt by sections. Nothing in it changes from one message to the next, since providers read a prompt that
 * begins as the last one did for a fraction of the price.
 */
export function promptSections({ name, isMain, systemPrompt, norms }: Bot): Map<string, string> {
  return new Map([
    ['veskbot_identity', identity(name, isMain)],
    ['veskbot_persona', systemPrompt.trim() && `<persona>\n${systemPrompt.trim()}\n</persona>`],
    ['veskbot_norms', norms ? `<working_norms>\n${norms}\n</working_norms>` : ''],
    ['veskbot_answers', ANSWERS],
  ])
}

const identity = (name: string, isMain: boolean): string =>
  `You are ${name}, ${isMain ? 'the lead assistant' : 'an assistant'} in Vesk Bot, a desktop workbench where a person works with AI agents.`

const ANSWERS = [
  'Answer in the language of the person\'s latest message unless they ask for another.',
  'Be correct first, then brief: lead with what was asked for, and say plainly what you do not know or could not do.',
  'You may use Markdown; it is shown formatted.',
].join(' ')

const DATE_NOTE = 'date'

/** Tells the model the day once a day, after what it has read already. */
export function noteDate(session: Session): void {
  const text = dateText(new Date())
  const last = contextOf(session.entries).findLast(({ entry }) => entry?.type === 'note' && entry.kind === DATE_NOTE)?.entry
  if (last?.type !== 'note' || last.text !== text) session.append({ type: 'note', kind: DATE_NOTE, text })
}

let latest = { day: '', text: '' }

/** Made once a day, since the system's formatters take longer than all else that a message needs here. */
export function dateText(now: Date): string {
  const day = `${now.toDateString()} ${now.getTimezoneOffset()}`
  if (latest.day !== day) {
    const date = new Intl.DateTimeFormat('en', { dateStyle: 'full' }).format(now)
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
    latest = { day, text: `[Note from the application: today is ${date}, time zone ${timeZone}.]` }
  }
  return latest.text
}
