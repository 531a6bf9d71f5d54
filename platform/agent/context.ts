import { userText, type KeptMessage, type ToolCallPart, type ToolMessage } from '../models/message.ts'
import { MAX_SENT } from './pictures.ts'
import type { SessionEntry } from './session.ts'

/** A message as a request carries it, with the entry of the session that it comes from. */
export interface ContextMessage {
  readonly message: KeptMessage
  readonly entry?: SessionEntry | undefined
}

/** What a model is to read of a session: the last summary and all that followed what it stands for. */
export function contextOf(entries: readonly SessionEntry[]): ContextMessage[] {
  const compaction = entries.findLast((entry) => entry.type === 'compaction')
  if (!compaction) return answerCalls(entries.flatMap(project))
  const firstKept = entries.findIndex(({ id }) => id === compaction.firstKeptId)
  const kept = entries.slice(firstKept === -1 ? entries.indexOf(compaction) : firstKept)
  return answerCalls([{ message: userText(compaction.summary), entry: compaction }, ...kept.flatMap(project)])
}

function project(entry: SessionEntry): ContextMessage[] {
  switch (entry.type) {
    case 'message':
      return [{ message: entry.message, entry }]
    case 'note':
      return [{ message: userText(entry.text), entry }]
    case 'compaction':
      return []
  }
}

/** Providers refuse a call without a result, which a run that was cut off leaves behind, and a result without its call. */
function answerCalls(messages: readonly ContextMessage[]): ContextMessage[] {
  const answered: ContextMessage[] = []
  let open: readonly ToolCallPart[] = []
  const settle = (): void => {
    answered.push(...open.map(({ id, name }) => ({ message: interrupted(id, name) })))
    open = []
  }
  for (const item of messages) {
    const { message } = item
    if (message.role === 'tool') {
      if (!open.some(({ id }) => id === message.callId)) continue
      open = open.filter(({ id }) => id !== message.callId)
    } else {
      settle()
      if (message.role === 'assistant') open = message.content.filter((part) => part.type === 'toolCall')
    }
    answered.push(item)
  }
  settle()
  return answered
}

const interrupted = (callId: string, name: string): ToolMessage => ({
  role: 'tool',
  callId,
  name,
  isError: true,
  content: [{ type: 'text', text: 'Interrupted; whether it took effect is unknown.' }],
})

/** From how many tokens on a context is compacted, and from how many on a summary may be made ahead of that. */
export const contextBudget = (contextWindow: number): { triggerTokens: number; backgroundFromTokens: number } => ({
  triggerTokens: Math.floor(contextWindow * 0.8),
  backgroundFromTokens: Math.floor(contextWindow * 0.65),
})

const IMAGE_TOKENS = 1600

/**
 * A cautious estimate that needs no tokenizer: a token holds about four Latin characters, but hardly more than one
 * Chinese character.
 */
export function textTokens(text: string): number {
  // Counting bytes does both: a Latin character has one, a Chinese character three.
  return Math.ceil(Buffer.byteLength(text) / 3.2)
}

export function messageTokens(message: KeptMessage): number {
  if (message.role === 'system') return textTokens(message.text) + (message.toolsAdded ? textTokens(JSON.stringify(message.toolsAdded)) : 0)
  return message.content.reduce((sum, part) => {
    if (part.type === 'image' || part.type === 'picture') return sum + IMAGE_TOKENS
    return sum + textTokens(part.type === 'toolCall' ? JSON.stringify(part.input) : part.text)
  }, 4)
}

export function contextTokens(messages: readonly ContextMessage[]): number {
  const pictures = messages.reduce((count, { message }) => count + (message.role === 'system' ? 0 : message.content.filter(isPicture).length), 0)
  return messages.reduce((sum, { message }) => sum + messageTokens(message), 0) - Math.max(0, pictures - MAX_SENT) * IMAGE_TOKENS
}

const isPicture = ({ type }: { type: string }): boolean => type === 'image' || type === 'picture'

/** Keeps the beginning and the end of a long text, where what matters usually stands, within a number of characters. */
export function truncateMiddle(text: string, limit: number): string {
  if (text.length <= limit) return text
  const notice = `\n[… ${text.length - limit} characters left out …]\n`
  const half = Math.max(0, Math.floor((limit - notice.length) / 2))
  return text.slice(0, half) + notice + text.slice(text.length - half)
}

