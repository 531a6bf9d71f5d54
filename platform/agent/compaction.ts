import { textOf, userText } from '../models/message.ts'
import { streamModel } from '../models/stream.ts'
import { contextBudget, contextOf, contextTokens, messageTokens, textTokens, truncateMiddle, type ContextMessage } from './context.ts'
import type { AgentModel } from './run.ts'
import type { NewCompaction, SessionEntry } from './session.ts'

export interface CompactionPlan {
  /** What the summary is to stand for. */
  readonly messages: readonly ContextMessage[]
  /** What stays as it is begins here. */
  readonly firstKeptId: string | null
  /** What the person asked for last, if that is being worked on and would not stay. */
  readonly openRequest?: string
}

/** Chooses what a summary replaces: all but the latest turns that fit into `keepTokens`. Nothing when that is all there is. */
export function planCompaction(entries: readonly SessionEntry[], keepTokens: number): CompactionPlan | undefined {
  const messages = contextOf(entries)
  const cut = firstKept(messages, keepTokens)
  const replaced = messages.slice(0, cut)
  if (replaced.every(({ message, entry }) => entry?.type === 'compaction' || message.role === 'system')) return undefined
  const openRequest = openRequestOf(messages, cut)
  return { messages: replaced, firstKeptId: messages[cut]?.entry?.id ?? null, ...(openRequest && { openRequest }) }
}

/** A request is kept with all that was done for it, or else at least each reply with its calls and their results. */
function firstKept(messages: readonly ContextMessage[], keepTokens: number): number {
  let [request, reply] = [messages.length, messages.length]
  let tokens = 0
  for (let index = messages.length - 1; index > 0; index--) {
    const item = messages[index]
    if (!item) break
    tokens += messageTokens(item.message)
    if (tokens > keepTokens) break
    if (item.entry?.type !== 'message') continue
    if (item.message.role === 'user') request = index
    if (item.message.role === 'assistant') reply = index
  }
  return request < messages.length ? request : reply
}

function openRequestOf(messages: readonly ContextMessage[], cut: number): string | undefined {
  if (messages.findLast(({ message }) => message.role !== 'system')?.message.role === 'assistant') return undefined
  const index = messages.findLastIndex(({ entry }) => entry?.type === 'message' && entry.message.role === 'user')
  // In long work an earlier summary has taken its place already.
  if (index === -1) return messages.flatMap(({ entry }) => (entry?.type === 'compaction' ? entry.openRequest ?? [] : []))[0]
  const message = messages[index]?.message
  return index < cut && message?.role === 'user' ? textOf(message) : undefined
}

/** What models read about summaries. */
export interface CompactionWords {
  /** Tells the one who writes it how. */
  readonly instructions: string
  /** Stands above the summary. */
  readonly header: string
  /** Stands above what the person asked for last. */
  readonly openRequest: string
}

/** Lets the model itself write what the plan leaves out. Fails when it writes too much to make room. */
export async function summarize(plan: CompactionPlan, model: AgentModel, words: CompactionWords, signal: AbortSignal): Promise<NewCompaction> {
  // A token is at least one character, so the transcript surely fits beside the instructions and the answer.
  const limit = Math.floor(model.contextWindow * 0.6)
  const share = Math.max(400, Math.floor((limit * 4) / plan.messages.length))
  // What the application told is told again where it still holds.
  const said = plan.messages.filter(({ entry }) => entry?.type !== 'note')
  const transcript = truncateMiddle(said.map((item) => line(item, share)).filter(Boolean).join('\n\n'), limit * 2)
  let summary = ''
  const messages = [{ role: 'system', text: words.instructions } as const, userText(transcript)]
  for await (const piece of streamModel({ provider: model.provider, model: model.id, signal, messages })) if (piece.type === 'text') summary += piece.text
  if (!summary.trim()) throw new Error('The summary is empty')
  if (textTokens(summary) >= contextBudget(model.contextWindow).triggerTokens / 2) throw new Error('The summary is too long')
  const request = plan.openRequest && `${words.openRequest}\n${truncateMiddle(plan.openRequest, limit / 10)}`
  return {
    type: 'compaction',
    summary: [words.header, summary.trim(), request].filter(Boolean).join('\n\n'),
    firstKeptId: plan.firstKeptId,
    ...(plan.openRequest && { openRequest: plan.openRequest }),
    details: { tokens: contextTokens(plan.messages) },
  }
}

function line({ message }: ContextMessage, share: number): string {
  switch (message.role) {
    case 'system':
      return ''
    case 'user':
      return `Person: ${truncateMiddle(textOf(message), share)}`
    case 'tool':
      return `Result of ${message.name}: ${truncateMiddle(textOf(message), Math.min(share, 2000))}`
    case 'assistant': {
      const calls = message.content.flatMap((part) => (part.type === 'toolCall' ? `[calls ${part.name} ${truncateMiddle(JSON.stringify(part.input), 500)}]` : []))
      return `Assistant: ${[truncateMiddle(textOf(message), share), ...calls].join('\n')}`
    }
  }
}
