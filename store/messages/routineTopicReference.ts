import { type Message, MessageSchema } from '#contract/chat/message.ts'

import type { Database } from '../base/database.ts'
import { columns, defined, parseJson, type Row } from '../base/rows.ts'

const referenceSchema = MessageSchema.pick({
  id: true,
  botId: true,
  role: true,
  status: true,
  content: true,
  createdAt: true,
  routineTrigger: true,
})
type ReferencedMessage = Pick<Message, keyof typeof referenceSchema.shape>
export interface RoutineTopicReference {
  trigger: ReferencedMessage
  result: ReferencedMessage
}

const maxMessages = 80
const maxContent = 5501

interface EarlierMessage {
  id: string
  isTrigger: number
  isResult: number
  /** It hasn't changed since the person wrote. */
  wasFinal: number
  /** What a routine's result answers. */
  triggerId: string | null
}

/** The place of the person's message, when it started the run in the topic of a routine of the Bot. */
const anchor = `SELECT messages.created_at, messages.rowid FROM messages JOIN conversations AS topic ON topic.id = conversation_id
  WHERE messages.id = ?1 AND conversation_id = ?2 AND messages.run_id = ?3
    AND role = 'user' AND status = 'done' AND messages.bot_id IS NULL AND routine_trigger IS NULL
    AND topic.kind = 'dm' AND topic.bot_id = ?4 AND topic.routine_id IS NOT NULL AND topic.archived_at IS NULL`

/**
 * The trigger that a reply answered, when it is the result of a routine's own run. The signs keep SQLite from looking
 * through the topic's runs for each message.
 */
const answeredTrigger = `SELECT user_message_id FROM runs
  WHERE message_id = messages.id AND kind = 'routine' AND automatic = 1 AND group_id IS NULL
    AND +conversation_id = ?2 AND +bot_id = ?4 AND status = 'done'`

/**
 * What the person may mean when they write in a routine's topic: its latest trigger before their message, and the result
 * of that very trigger. Both must have been final when they wrote.
 */
export function routineTopicReference(
  database: Database,
  topicId: string,
  botId: string,
  messageId: string,
  sourceRunId: string,
): RoutineTopicReference | undefined {
  const earlier = database.all<EarlierMessage>(
    `WITH anchor (at, number) AS (${anchor})
    SELECT id, updated_at <= anchor.at AS wasFinal, (${answeredTrigger}) AS triggerId,
      role = 'user' AND status = 'done' AND bot_id IS NULL AND routine_trigger IS NOT NULL AS isTrigger,
      role = 'assistant' AND status = 'done' AND bot_id IS ?4 AS isResult
    FROM anchor JOIN messages ON conversation_id = ?2 AND (created_at, messages.rowid) < (anchor.at, anchor.number)
    ORDER BY created_at DESC, messages.rowid DESC LIMIT ${maxMessages}`,
    messageId,
    topicId,
    sourceRunId,
    botId,
  )
  const position = earlier.findIndex(({ isTrigger }) => isTrigger)
  const trigger = earlier[position]
  if (!trigger?.wasFinal) return undefined
  const later = earlier.slice(0, position)
  const result = later.find(({ isResult, wasFinal, triggerId }) => isResult && wasFinal && triggerId === trigger.id)
  return result && { trigger: read(database, trigger.id), result: read(database, result.id) }
}

function read(database: Database, id: string): ReferencedMessage {
  const row = database.get<Row>(
    `SELECT ${columns('id', 'botId', 'role', 'status', 'createdAt', 'routineTrigger')}, substr(content, 1, ${maxContent}) AS content
    FROM messages WHERE id = ?`,
    id,
  )
  return referenceSchema.parse(defined({ ...row, routineTrigger: parseJson(row?.routineTrigger) }))
}
