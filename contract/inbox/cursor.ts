import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'

export const InboxKindSchema = z.enum([
  'group_plan',
  'group_plan_action',
  'approval',
  'memory',
  'provider',
  'connector_auth',
  'routine_approval',
  'routine_missed',
  'routine_proposal',
  'routine_trigger_error',
  'routines_paused_away',
  'computer_handoff',
  'personal_todo',
  'user_question',
  'background_task',
])
export type InboxKind = z.infer<typeof InboxKindSchema>

/** The identity of an inbox item and its place in the list: since when it waits, its kind and its key. */
export const InboxCursorSchema = z.string().min(1).check(maxLength(1024)).refine(isCursor, 'Invalid inbox cursor')

export function inboxCursor(at: string, kind: InboxKind, key: string): string {
  return [at, kind, encodeURIComponent(key)].join('|')
}

/** The parts of a valid cursor. */
export function splitInboxCursor(cursor: string): { at: string; kind: string; key: string } {
  const [at = '', kind = '', key = ''] = cursor.split('|')
  return { at, kind, key: decodeURIComponent(key) }
}

function isCursor(text: string): boolean {
  const [at, kind, key, ...rest] = text.split('|')
  if (!datetime.safeParse(at).success || !InboxKindSchema.safeParse(kind).success || !key || rest.length > 0) return false
  try {
    return decodeURIComponent(key) !== ''
  } catch {
    return false
  }
}
