import { nameSchema } from '#contract/common/id.ts'

import type { Database } from '../base/database.ts'

/** A name that the person typed belongs to another Bot. */
export class BotNameTakenError extends Error {
  override name = 'BotNameTakenError'

  constructor() {
    super('bot_name_taken')
  }
}

/** Two names clash when their keys are equal. Capitals first: so "ß" and "SS" are the same name. */
export const botNameKey = (name: string): string => name.trim().normalize('NFKC').toUpperCase().toLowerCase()

/** Archived Bots hold no name. */
export function activeBotNameKeys(database: Database, exceptId?: string): Set<string> {
  const rows = database.all<{ name: string }>('SELECT name FROM bots WHERE archived_at IS NULL AND id IS NOT ?', exceptId ?? null)
  return new Set(rows.map(({ name }) => botNameKey(name)))
}

/** The name itself, or with the first number from 2 on that makes it free. */
export function freeBotName(name: string, taken: ReadonlySet<string>): string {
  let free = name
  for (let number = 2; taken.has(botNameKey(free)); number++) free = `${name} ${number}`
  return free
}

/** `exact` is for a name that the person typed, `free` for one that the program chose. */
export function uniqueBotName(database: Database, name: string, mode: 'exact' | 'free', exceptId?: string): string {
  const taken = activeBotNameKeys(database, exceptId)
  const trimmed = nameSchema.parse(name.trim())
  if (mode === 'free') return freeBotName(trimmed, taken)
  if (taken.has(botNameKey(trimmed))) throw new BotNameTakenError()
  return trimmed
}
