import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import type { AgentErrorCode } from '../runs/errorCode.ts'
import type { Message } from './message.ts'

type Facts = Pick<Message, 'role' | 'status' | 'content' | 'usage'>

/** All that the run recorded about its message. */
export const recordedFacts = ({ usage }: Pick<Message, 'usage'>): Record<string, Message['usage']> =>
  typeof usage === 'object' && usage !== null && !Array.isArray(usage) ? usage : {}

export function recordedFact(message: Pick<Message, 'usage'>, name: string): unknown {
  const facts = recordedFacts(message)
  return Object.hasOwn(facts, name) ? facts[name] : undefined
}

/** The first message of the reply whose attachments this message only continues. */
export function attachmentContinuationOf(message: Facts & Pick<Message, 'id' | 'runId'>): string | undefined {
  const { id, role, status, content, runId } = message
  if (role !== 'assistant' || status !== 'done' || content !== '' || !runId) return undefined
  const first = IdSchema.safeParse(recordedFact(message, 'attachmentContinuationOf')).data
  return first === id ? undefined : first
}

/** Where the answer begins in the text about to be shown; what lies before it was written while working. */
export function replyProgressStart(message: Pick<Message, 'content' | 'usage' | 'taskResult'>, text: string): number {
  if (text !== message.content || message.taskResult) return 0
  const start = recordedFact(message, 'progressTextStart')
  return typeof start === 'number' && Number.isSafeInteger(start) && start > 0 && start < text.length ? start : 0
}

const ProviderFailureSchema = z.object({ status: z.int().optional(), detail: z.string().optional() })
export type ProviderFailure = z.infer<typeof ProviderFailureSchema>

/** What the model's provider said when a reply failed. */
export const messageProviderFailure = (message: Pick<Message, 'usage'>): ProviderFailure | undefined =>
  ProviderFailureSchema.safeParse(recordedFact(message, 'providerFailure')).data

/** The failure that a message shows. */
export function messageFailureCode(message: Facts & Pick<Message, 'errorCode'>): AgentErrorCode | undefined {
  const { role, status, errorCode } = message
  if (status === 'error' || role === 'error') return errorCode ?? 'internal'
  const cut = role === 'assistant' && status === 'done' && recordedFact(message, 'stopReason') === 'length'
  return cut ? 'output_limit' : undefined
}
