import type { SharedV3ProviderMetadata } from '@ai-sdk/provider'

/** What a provider wants to see again with a part that it once wrote, such as the signature of a thought. */
export type ProviderNotes = SharedV3ProviderMetadata

export interface TextPart {
  type: 'text'
  text: string
  notes?: ProviderNotes
}

export interface ImagePart {
  type: 'image'
  mediaType: string
  /** Base64. */
  data: string
}

/** A picture that lies in a file and is read when a model is asked. */
export interface PicturePart {
  type: 'picture'
  mediaType: string
  /** The digest of its data. */
  name: string
  /** In bytes. */
  size: number
}

export interface ThinkingPart {
  type: 'thinking'
  text: string
  notes?: ProviderNotes
}

export interface ToolCallPart {
  type: 'toolCall'
  id: string
  name: string
  input: unknown
  /** Why the arguments could not be read; `input` is then an empty record. */
  inputError?: string
  notes?: ProviderNotes
}

/** What a model is told of a tool that it may call. */
export interface ModelTool {
  readonly name: string
  readonly description: string
  /** A JSON Schema of the arguments. */
  readonly parameters: Readonly<Record<string, unknown>>
}

export interface SystemMessage {
  role: 'system'
  text: string
  /** From here on the model may call these. */
  toolsAdded?: readonly ModelTool[]
  /** From here on it may call these no longer. They go before the added ones, so that a tool can change. */
  toolsRemoved?: readonly { readonly name: string }[]
}

export interface UserMessage<Image = ImagePart> {
  role: 'user'
  content: (TextPart | Image)[]
}

export interface AssistantMessage {
  role: 'assistant'
  content: (TextPart | ThinkingPart | ToolCallPart)[]
}

/** What came of one tool call. */
export interface ToolMessage<Image = ImagePart> {
  role: 'tool'
  callId: string
  name: string
  content: (TextPart | Image)[]
  isError: boolean
}

/** One message of a conversation with a model; all of them are plain JSON. */
export type ModelMessage<Image = ImagePart> = SystemMessage | UserMessage<Image> | AssistantMessage | ToolMessage<Image>

/** A message of which some pictures still lie in their files. */
export type KeptMessage = ModelMessage<ImagePart | PicturePart>

export const userText = (text: string): UserMessage => ({ role: 'user', content: [{ type: 'text', text }] })

/** All the text that a message shows, thoughts left out. */
export const textOf = (message: Exclude<KeptMessage, SystemMessage>): string =>
  message.content.map((part) => (part.type === 'text' ? part.text : '')).join('')
