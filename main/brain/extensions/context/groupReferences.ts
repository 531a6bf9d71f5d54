import type { ContextMessage } from '#platform/agent/context.ts'
import type { ActiveRun } from '#platform/agent/extension.ts'
import { pictureOf } from '#platform/agent/pictures.ts'
import type { ImagePart, PicturePart } from '#platform/models/message.ts'

import { AgentError } from '../../engine/agentError.ts'
import { byteLength, groupProfile, MAX_BYTES, type GroupContext, type GroupImage } from './groupContext.ts'
import { fullKnown, fullText, groupChanges, mergeKnown, updateText } from './groupReference.ts'
import { ImageBudget } from './imageBudget.ts'
import { addReference, referenceOf } from './notes.ts'

/** All news of one run together take this much. */
const MAX_UPDATE_BYTES = MAX_BYTES / 4

/**
 * Keeps the model of one run informed about its group: of all at first, then of what is new. What one request has shown
 * the next one shows again, so that it begins alike.
 */
export class GroupReferences {
  readonly #run: ActiveRun
  /** As the system prompt has it. */
  readonly #profile: string
  /** The ids of this run's own references. */
  readonly #created = new Set<string>()
  #opening: { readonly id: string; /** Pictures that came before those of older messages. */ readonly urgent: ReadonlySet<string> } | undefined
  #hasOpened = false
  /** The person's latest request when the run began. */
  #anchorId: string | undefined
  #shownProfile: string
  #updateBytes = 0

  constructor(run: ActiveRun, profile: string) {
    this.#run = run
    this.#profile = profile
    this.#shownProfile = profile
  }

  apply(messages: readonly ContextMessage[], group: GroupContext): ContextMessage[] {
    const { session, model: { readsImages } } = this.#run
    const currentProfile = groupProfile(group)
    if (currentProfile === undefined) throw new AgentError('context_too_large')
    const references = messages.flatMap((item) => referenceOf(item) ?? [])
    const changes = groupChanges(group, mergeKnown(references.map(({ known }) => known)), {
      shownProfile: this.#shownProfile, currentProfile, room: MAX_UPDATE_BYTES - this.#updateBytes,
    })
    const knowsGroup = references.some(({ kind }) => kind === 'group')
    const isOpening = !this.#hasOpened || !knowsGroup
    const isFull = isOpening && (!knowsGroup || changes.omitted > 0)

    const budget = new ImageBudget(readsImages, group.images)
    const news = isFull ? group.images : changes.images
    const { judged, visible, images, urgent } = this.#placeImages(messages, group, budget, news, isOpening)
    this.#hasOpened = true
    this.#shownProfile = currentProfile
    if (!isFull && changes.lines.length === 0 && changes.images.length === 0) return judged

    const text = isFull
      ? fullText(group, { profile: this.#profile, currentProfile, readsImages, visible }, MAX_BYTES)
      : updateText(changes, group, { readsImages, visible })
    if (text === undefined) throw new AgentError('context_too_large')
    if (!isFull) this.#updateBytes += byteLength(text)
    const names = images.map((image) => pictureOf(image).name)
    const details = isFull ? { kind: 'group' as const, known: fullKnown(group) } : { kind: 'update' as const, known: changes.known }
    const added = addReference(session, text, { ...details, images: names }, images)
    const id = added.entry?.id ?? ''
    this.#created.add(id)
    if (isOpening) this.#opening = { id, urgent: new Set(names.slice(0, urgent)) }
    return [...judged, added]
  }

  /**
   * Shares the room for pictures in an order that is the same for each request of the run: the request itself, what the
   * group shows with it, older messages from the latest back, the group's other pictures, and what came later.
   */
  #placeImages(messages: readonly ContextMessage[], group: GroupContext, budget: ImageBudget, news: readonly GroupImage[], isOpening: boolean) {
    const visible = new Set<string>()
    const isUrgent = new Map(group.messages.map(({ id, priority = false }) => [id, priority]))
    const place = (priority: boolean): ImagePart[] =>
      budget.group(news.filter(({ messageId }) => isUrgent.get(messageId) === priority), visible).map(({ image }) => image)
    const opened = isOpening ? [] : imagesOf(messages.find(({ entry }) => entry?.id === this.#opening?.id))
    const judged = [...messages]
    const judge = (index: number): void => {
      const item = judged[index]
      if (!item) return
      const id = item.entry?.id ?? ''
      if (!this.#created.has(id)) judged[index] = { ...item, message: budget.message(item.message) }
      else if (id !== this.#opening?.id) budget.account(imagesOf(item))
    }

    const anchor = this.#findAnchor(messages)
    judge(anchor)
    budget.account(opened.filter((part) => this.#opening?.urgent.has(pictureOf(part).name)))
    const first = isOpening ? place(true) : []
    for (let index = anchor - 1; index >= 0; index--) judge(index)
    budget.account(opened.filter((part) => !this.#opening?.urgent.has(pictureOf(part).name)))
    const others = isOpening ? place(false) : []
    for (let index = anchor + 1; index < judged.length; index++) judge(index)
    const images = isOpening ? [...first, ...others] : [...place(true), ...place(false)]
    return { judged, visible, images, urgent: first.length }
  }

  #findAnchor(messages: readonly ContextMessage[]): number {
    const latest = messages.findLastIndex(({ entry, message }) => entry?.type === 'message' && message.role === 'user')
    this.#anchorId ??= messages[latest]?.entry?.id
    const anchor = messages.findIndex(({ entry }) => entry !== undefined && entry.id === this.#anchorId)
    return anchor === -1 ? latest : anchor
  }
}

function imagesOf(item: ContextMessage | undefined): (ImagePart | PicturePart)[] {
  return item?.message.role === 'user' ? item.message.content.filter((part) => part.type !== 'text') : []
}
