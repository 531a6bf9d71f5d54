import type { Bot } from '#contract/bots/bot.ts'

import { facts } from '../words/facts.ts'
import { prompt } from '../words/prompt.ts'

/**
 * The system prompt by sections. Nothing in it changes from one message to the next, since providers read a prompt that
 * begins as the last one did for a fraction of the price.
 */
export function promptSections({ name, isMain, systemPrompt, norms }: Bot): Map<string, string> {
  const persona = systemPrompt.trim()
  return new Map([
    ['veskbot_identity', prompt.identity(name, isMain)],
    ['veskbot_persona', persona && prompt.persona(persona)],
    ['veskbot_norms', norms ? prompt.norms(norms) : ''],
    ['veskbot_answers', prompt.answers],
  ])
}

let latest = { day: '', text: '' }

/** Made once a day, since the system's formatters take longer than all else that a message needs here. */
export function dateText(now: Date): string {
  const day = `${now.toDateString()} ${now.getTimezoneOffset()}`
  if (latest.day !== day) {
    const date = new Intl.DateTimeFormat('en', { dateStyle: 'full' }).format(now)
    latest = { day, text: facts.date(date, Intl.DateTimeFormat().resolvedOptions().timeZone) }
  }
  return latest.text
}
