import { createHash } from 'node:crypto'

import type { LanguageModelV3Message, LanguageModelV3Prompt, LanguageModelV3ToolResultPart } from '@ai-sdk/provider'

import type { ModelEndpoint } from './adapter.ts'
import type { AssistantMessage, ImagePart, ModelMessage, ProviderNotes, TextPart, ToolMessage } from './message.ts'

/** The messages as the providers' clients take them, whichever provider wrote the replies among them. */
export function promptOf(messages: readonly ModelMessage[], { api, baseUrl }: Pick<ModelEndpoint, 'api' | 'baseUrl'>, model = ''): LanguageModelV3Prompt {
  const told = api === 'openai-completions' ? withPicturesApart(withoutOldThoughts(messages)) : messages
  // Tools travel beside the messages, so one that only declares some has nothing to say here.
  const prompt = joinUsers(told.filter((message) => message.role !== 'system' || message.text).map(convert))
  acceptCallIds(prompt, new URL(baseUrl).hostname.endsWith('.mistral.ai') ? /^[a-zA-Z0-9]{9}$/ : /^[\w-]{1,64}$/)
  if (api === 'anthropic-messages') markCachedPrefix(prompt, { anthropic: { cacheControl: { type: 'ephemeral' } } })
  // Other models there refuse the mark.
  if (api === 'bedrock-converse' && model.includes('anthropic.')) markCachedPrefix(prompt, { bedrock: { cachePoint: { type: 'default' } } })
  return prompt
}

/** In this API thoughts belong to nobody, and some servers refuse those of others. Only the work at hand may need its own. */
function withoutOldThoughts(messages: readonly ModelMessage[]): ModelMessage[] {
  const asked = messages.findLastIndex(({ role }) => role === 'user')
  return messages.flatMap((message, index) => {
    if (message.role !== 'assistant' || index > asked) return [message]
    const content = message.content.filter(({ type }) => type !== 'thinking')
    return content.length > 0 ? [{ ...message, content }] : []
  })
}

/** In this API tools answer with text alone, so the person shows what pictures they found. */
function withPicturesApart(messages: readonly ModelMessage[]): ModelMessage[] {
  const told: ModelMessage[] = []
  let pictures: ImagePart[] = []
  const show = (): void => {
    if (pictures.length > 0) told.push({ role: 'user', content: [{ type: 'text', text: '[The pictures that the tools found, in their order]' }, ...pictures] })
    pictures = []
  }
  for (const message of messages) {
    const found = message.role === 'tool' ? message.content.filter((part) => part.type === 'image') : []
    if (message.role !== 'tool') show()
    if (message.role !== 'tool' || found.length === 0) told.push(message)
    else told.push({ ...message, content: [...message.content.filter((part) => part.type === 'text'), { type: 'text', text: found.length === 1 ? '[A picture, shown below]' : `[${found.length} pictures, shown below]` }] })
    pictures.push(...found)
  }
  show()
  return told
}

/** Each provider names calls in its own way, and some refuse the names of others. */
function acceptCallIds(prompt: LanguageModelV3Prompt, accepted: RegExp): void {
  for (const message of prompt) {
    if (message.role !== 'assistant' && message.role !== 'tool') continue
    for (const part of message.content) {
      if ('toolCallId' in part && !accepted.test(part.toolCallId)) part.toolCallId = createHash('sha256').update(part.toolCallId).digest('hex').slice(0, 9)
    }
  }
}

/** Some local models refuse a conversation whose roles don't take turns. */
function joinUsers(prompt: LanguageModelV3Prompt): LanguageModelV3Prompt {
  const joined: LanguageModelV3Prompt = []
  for (const message of prompt) {
    const last = joined.at(-1)
    if (last?.role === 'user' && message.role === 'user') last.content.push(...message.content)
    else joined.push(message)
  }
  return joined
}

function convert(message: ModelMessage): LanguageModelV3Message {
  switch (message.role) {
    case 'system':
      return { role: 'system', content: message.text }
    case 'user':
      return {
        role: 'user',
        content: message.content.map((part) =>
          part.type === 'text' ? { type: 'text', text: part.text } : { type: 'file', mediaType: part.mediaType, data: part.data }),
      }
    case 'assistant':
      return { role: 'assistant', content: message.content.map(convertReplyPart) }
    case 'tool':
      return {
        role: 'tool',
        content: [{ type: 'tool-result', toolCallId: message.callId, toolName: message.name, output: outputOf(message) }],
      }
  }
}

function convertReplyPart(part: AssistantMessage['content'][number]): Extract<LanguageModelV3Message, { role: 'assistant' }>['content'][number] {
  const options = part.notes && { providerOptions: part.notes }
  switch (part.type) {
    case 'text':
      return { type: 'text', text: part.text, ...options }
    case 'thinking':
      return { type: 'reasoning', text: part.text, ...options }
    case 'toolCall':
      return { type: 'tool-call', toolCallId: part.id, toolName: part.name, input: part.input, ...options }
  }
}

function outputOf({ content, isError }: ToolMessage): LanguageModelV3ToolResultPart['output'] {
  if (content.some((part) => part.type === 'image')) return { type: 'content', value: content.map(convertResultPart) }
  const value = content.map((part) => (part.type === 'text' ? part.text : '')).join('\n')
  return { type: isError ? 'error-text' : 'text', value }
}

const convertResultPart = (part: TextPart | ImagePart) =>
  part.type === 'text'
    ? ({ type: 'text', text: part.text } as const)
    : ({ type: 'image-data', data: part.data, mediaType: part.mediaType } as const)

/** This API keeps what it has read only up to the marked messages: the last system message and the last of all. */
function markCachedPrefix(prompt: LanguageModelV3Prompt, mark: ProviderNotes): void {
  const marked = new Set([prompt.findLast(({ role }) => role === 'system'), prompt.at(-1)])
  for (const message of marked) {
    if (message) message.providerOptions = mark
  }
}
