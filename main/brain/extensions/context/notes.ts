import type { ContextMessage } from '#platform/agent/context.ts'
import type { Session } from '#platform/agent/session.ts'
import { userText, type ImagePart, type KeptMessage, type TextPart } from '#platform/models/message.ts'

import { context } from '../../words/context.ts'
import { group as words } from '../../words/group.ts'
import { disarmed } from './groupContext.ts'
import type { Known } from './groupReference.ts'

/** What the application tells the model stays in the session as a note, so that later requests repeat it word for word. */
export interface Reference {
  readonly kind: 'context' | 'group' | 'update'
  readonly known: Known
  /** The names of the pictures that come with it. They are not kept with it, so one that is deleted is gone. */
  readonly images?: readonly string[]
}

const REFERENCE = 'reference'
const STATE = 'state'

/** Adds a reference to a session, with the pictures that the present request shows with it. */
export function addReference(session: Session, text: string, details: Reference, images: readonly ImagePart[] = []): ContextMessage {
  const entry = session.append({ type: 'note', kind: REFERENCE, text, details })
  return { entry, message: { role: 'user', content: [...images, { type: 'text', text }] } }
}

export function referenceOf({ entry }: ContextMessage): Reference | undefined {
  // Only `addReference` writes such notes.
  return entry?.type === 'note' && entry.kind === REFERENCE ? (entry.details as Reference) : undefined
}

/** A reference with its pictures, as far as they are still there. */
export function withImages(item: ContextMessage, images: ReadonlyMap<string, ImagePart>): ContextMessage {
  const names = referenceOf(item)?.images ?? []
  if (names.length === 0 || item.message.role !== 'user') return item
  const lost: TextPart = { type: 'text', text: words.imageNotLoaded }
  return { ...item, message: { ...item.message, content: [...names.map((name) => images.get(name) ?? lost), ...item.message.content] } }
}

/** Tells how things stand, when that has changed since it was last told; without anything to tell, all earlier states go. */
export function withState(session: Session, messages: readonly ContextMessage[], body: string): ContextMessage[] {
  if (!body) return messages.filter((item) => !isState(item))
  const latest = messages.findLast(isState)?.entry
  const number = latest?.type === 'note' ? Number(latest.details) : 0
  if (latest?.type === 'note' && latest.text === context.state(number, body)) return [...messages]
  const text = context.state(number + 1, body)
  const entry = session.append({ type: 'note', kind: STATE, text, details: number + 1 })
  return [...messages, { entry, message: userText(text) }]
}

const isState = ({ entry }: ContextMessage): boolean => entry?.type === 'note' && entry.kind === STATE

/** Only the application's own states may begin as a state does. */
export const disarmStates = (messages: readonly ContextMessage[]): ContextMessage[] =>
  messages.map((item) => (isState(item) || item.message.role === 'system' ? item : { ...item, message: disarm(item.message) }))

function disarm<Message extends Exclude<KeptMessage, { role: 'system' }>>(message: Message): Message {
  const isForged = message.content.some((part) => part.type === 'text' && part.text.includes(context.stateMarker))
  if (!isForged) return message
  const content = message.content.map((part) => (part.type === 'text' ? { ...part, text: disarmed(part.text) } : part))
  return { ...message, content }
}

/** A person's message comes after what was added for it, so that the model answers the person. */
export function notesFirst(messages: readonly ContextMessage[]): ContextMessage[] {
  const sorted: ContextMessage[] = []
  let question: ContextMessage[] = []
  for (const item of messages) {
    const isNote = item.entry?.type === 'note' || (item.message.role === 'system' && item.entry !== undefined)
    if (!isNote) {
      sorted.push(...question)
      question = []
    }
    if (item.message.role === 'user' && !isNote) question = [item]
    else sorted.push(item)
  }
  return [...sorted, ...question]
}
