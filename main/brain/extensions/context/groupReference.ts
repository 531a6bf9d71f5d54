/*
 * Writes what a Bot is told of its group, either in full or as the news since earlier references.
 * `groupChanges` compares the group with what `mergeKnown` gathered from those references; the
 * caller then decides which pictures have room, and only after that can `fullText` or `updateText`
 * report their status. The digests in `Known` are stored with each reference, so the next request
 * can tell what is new without the old texts. Nothing here keeps state between calls.
 */
import { createHash } from 'node:crypto'

import { context } from '../../words/context.ts'
import { group as words } from '../../words/group.ts'
import { byteLength, fitGroupHeader, groupText, lineCost, liveParts, type GroupContext, type GroupImage, type ImageStatus } from './groupContext.ts'

/** What the references in a request tell already. Texts stand there as their digests. */
export interface Known {
  /**
   * Digests by message id, so a message whose text changes under the same id is told again.
   */
  readonly messages?: Readonly<Record<string, string>>
  /**
   * Parts have no id, so a changed part counts as a new one.
   */
  readonly parts?: readonly string[]
  /** The ids of their attachments. */
  readonly images?: readonly string[]
  readonly workplace?: string
  /** By the name of a block. */
  readonly blocks?: Readonly<Record<string, string>>
}

/**
 * 16 characters of base64url hold 96 bits of the hash. Digests stay in sessions, so another length
 * or algorithm would make everything told there look new.
 */
export const shortHash = (text: string): string => createHash('sha256').update(text).digest('base64url').slice(0, 16)

/**
 * Expects the references in the order of the conversation, as the later digest of a message or
 * block replaces the earlier. Parts and images add up, and a reference that is silent about the
 * workplace leaves the last one standing. An empty list gives an empty object.
 */
export const mergeKnown = (all: readonly Known[]): Known =>
  all.reduce((sum, { messages, parts = [], images = [], workplace, blocks }) => ({
    messages: { ...sum.messages, ...messages },
    parts: [...sum.parts ?? [], ...parts],
    images: [...sum.images ?? [], ...images],
    blocks: { ...sum.blocks, ...blocks },
    ...((workplace ?? sum.workplace) !== undefined && { workplace: workplace ?? sum.workplace }),
  }), {})

interface Line {
  readonly id: string
  readonly text: string
  readonly priority: boolean
}

/** The group's messages, each once. */
export function referenceLines({ messages }: GroupContext): Line[] {
  // A map keeps the last value for a key, so reversing first makes the earliest message win: of
  // m1, m2 and another m1, the last is dropped.
  const first = new Map(messages.toReversed().map((message) => [message.id, message]))
  // Digest and cost are both taken from this finished text. A message that later gains an
  // attachment or a delivery state is therefore told again as a whole.
  return messages.filter((message) => first.get(message.id) === message).map(({ id, role, botName, text, attachments, sourceRunId, imageDelivery, priority = false }) => ({
    id,
    priority,
    text: groupText([
      `${botName ?? role}: ${text}`,
      attachments && words.attachments(JSON.stringify(attachments)),
      sourceRunId && words.imageSource(sourceRunId),
      imageDelivery !== undefined && words.imageDelivery(JSON.stringify(imageDelivery)),
    ].filter(Boolean).join('\n')),
  }))
}

/** As many lines as fit, in their order: what belongs to the task first, then the latest. */
export function selectLines(lines: readonly Line[], budget: number): { text: string; omitted: number } {
  const latest = lines.toReversed()
  const taken = new Set<Line>()
  let left = budget
  for (const line of [...latest.filter(({ priority }) => priority), ...latest.filter(({ priority }) => !priority)]) {
    const cost = lineCost(line.text)
    // Goes on instead of stopping, since an older but shorter line may still fit: with a budget of
    // 100 and costs of 30, 90 and 40, the 40 and the 30 are taken.
    if (cost > left) continue
    left -= cost
    taken.add(line)
  }
  // Filtering the original list restores its order. With a budget of zero or less nothing is
  // taken, as even an empty line costs one byte.
  return { text: lines.filter((line) => taken.has(line)).map(({ text }) => text).join('\n'), omitted: lines.length - taken.size }
}

/** What a full reference tells. */
export const fullKnown = (group: GroupContext): Known => ({
  messages: Object.fromEntries(referenceLines(group).map(({ id, text }) => [id, shortHash(text)])),
  parts: liveParts(group).map(({ text }) => shortHash(text)),
  images: group.images.map(({ attachmentId }) => attachmentId),
  ...(group.workplace !== undefined && { workplace: shortHash(group.workplace) }),
})

interface Shown {
  /** The profile that the run's system prompt carries. */
  readonly profile: string
  /**
   * Built from the group as it is now, while `profile` stays fixed for the run.
   */
  readonly currentProfile: string
  readonly readsImages: boolean
  /** The attachments whose pictures the request shows. */
  readonly visible: ReadonlySet<string>
}

/** All that is to be known of the group; nothing when not even the least of it fits. */
export function fullText(group: GroupContext, { profile, currentProfile, readsImages, visible }: Shown, maxBytes: number): string | undefined {
  // The empty string at the end yields a line break, so that the first message starts on its own
  // line. The tail is never shortened; only the header before it gives way.
  const tail = groupText([
    group.workplace === undefined ? '' : words.workplace(group.workplace),
    words.images(JSON.stringify(imageStatus(group.imageStatus, readsImages, visible))),
    words.onlyLoaded,
    words.reference,
    '',
  ].join('\n'))
  // Half of the bytes, shared with the system prompt's profile: of 64,000 with a profile of 2,000,
  // header, tail and messages get 30,000.
  const limit = Math.floor(maxBytes / 2) - byteLength(profile)
  const information = currentProfile === profile ? '' : words.updatedProfile(currentProfile)
  const header = fitGroupHeader(information, liveParts(group), group.omittedTasks ?? 0, tail, limit)
  if (header === undefined) return undefined
  // The messages get what the header and its tail leave over.
  return `${context.reference}\n\n${header}${selectLines(referenceLines(group), limit - byteLength(header)).text}`
}

export interface GroupChanges {
  readonly lines: readonly string[]
  /**
   * Parts and messages together. If anything is omitted at a run's opening, the caller sends the
   * full text instead.
   */
  readonly omitted: number
  /** Counts as told from now on, also what was omitted: the note says where to find it. */
  readonly known: Known
  readonly images: readonly GroupImage[]
}

/** What is new since the known, within a number of bytes. */
export function groupChanges(group: GroupContext, known: Known, { shownProfile, currentProfile, room }: { shownProfile: string; currentProfile: string; room: number }): GroupChanges {
  const lines: string[] = []
  let left = room
  let omitted = 0
  // Profile and workplace go in whatever the room, so `left` may fall below zero. Then no part or
  // message fits, and all new ones count as omitted.
  if (currentProfile !== shownProfile) {
    lines.push(words.updatedProfile(currentProfile))
    left -= byteLength(currentProfile)
  }
  // Hashed before `groupText`, just as in `fullKnown`; if the two differed, the workplace would be
  // told again after each full reference.
  const workplace = group.workplace === undefined ? undefined : shortHash(group.workplace)
  if (group.workplace !== undefined && workplace !== known.workplace) {
    const line = groupText(words.workplace(group.workplace))
    lines.push(line)
    left -= byteLength(line)
  }
  const parts = new Set<string>()
  for (const { text, compact } of liveParts(group)) {
    const hash = shortHash(text)
    if (parts.has(hash) || known.parts?.includes(hash)) continue
    // Noted before it is known whether the part fits, and by its long form even if the short one
    // is told. Otherwise the same part would come up again in the next request.
    parts.add(hash)
    // With 200 bytes left, a text of 307 gives way to a short form of 11, which costs 12.
    const fitting = [text, compact].find((form) => form !== undefined && lineCost(form) <= left)
    if (fitting === undefined) {
      omitted++
    } else {
      lines.push(fitting)
      left -= lineCost(fitting)
    }
  }
  const fresh = referenceLines(group).filter(({ id, text }) => known.messages?.[id] !== shortHash(text))
  const selected = selectLines(fresh, left)
  // Without this check an empty selection would add a blank line, and the caller would take it for
  // news.
  if (selected.text) lines.push(selected.text)
  omitted += selected.omitted
  if (omitted > 0) lines.push(words.omittedUpdates(omitted))
  const images = group.images.filter(({ attachmentId }) => !known.images?.includes(attachmentId))
  // `known` holds just this update's share; `mergeKnown` joins it with the earlier ones.
  return {
    lines,
    omitted,
    images,
    known: {
      messages: Object.fromEntries(fresh.map(({ id, text }) => [id, shortHash(text)])),
      parts: [...parts],
      images: images.map(({ attachmentId }) => attachmentId),
      ...(workplace !== undefined && workplace !== known.workplace && { workplace }),
    },
  }
}

/**
 * `visible` must be filled before this call, or new pictures that are shown would be reported as
 * left out. Pictures told of earlier get no new status.
 */
export function updateText({ lines, images }: GroupChanges, group: GroupContext, { readsImages, visible }: Pick<Shown, 'readsImages' | 'visible'>): string {
  const fresh = new Set(images.map(({ attachmentId }) => attachmentId))
  const status = imageStatus(group.imageStatus.filter(({ attachmentId }) => fresh.has(attachmentId)), readsImages, visible)
  return [context.update, ...(status.length > 0 ? [groupText(words.images(JSON.stringify(status)))] : []), words.update, ...lines].join('\n')
}

/** Whether the model sees a picture, or why not. */
export const imageStatus = (all: readonly ImageStatus[], readsImages: boolean, visible: ReadonlySet<string>): ImageStatus[] =>
  all.map((entry) => {
    if (!readsImages) return { ...entry, status: 'unsupported' }
    if (visible.has(entry.attachmentId)) return { ...entry, status: 'loaded' }
    // The group has loaded the picture but the request has no room for it; other states, such as a
    // failure to load, pass through unchanged.
    return entry.status === 'loaded' ? { ...entry, status: 'budget' } : entry
  })
