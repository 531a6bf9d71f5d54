import type { ImagePart } from '#platform/models/message.ts'

import { context } from '../../words/context.ts'
import { group as words } from '../../words/group.ts'

/** What a Bot is to know of the group that it works in, at one moment. */
export interface GroupContext {
  readonly information: string
  readonly parts: readonly GroupPart[]
  /** Tasks that were left out before. */
  readonly omittedTasks?: number
  readonly messages: readonly GroupMessage[]
  readonly images: readonly GroupImage[]
  readonly imageStatus: readonly ImageStatus[]
  readonly workplace?: string
}

export interface GroupPart {
  readonly text: string
  /** A shorter form. */
  readonly compact?: string
  /** Stays for long and so belongs to the system prompt. */
  readonly stable?: boolean
  /** Only tasks have one; where room is short, the lowest goes first. */
  readonly taskRank?: number
}

export interface GroupMessage {
  readonly id: string
  readonly role: string
  readonly botName?: string
  readonly text: string
  readonly attachments?: readonly { readonly kind: string; readonly id: string }[]
  readonly sourceRunId?: string
  readonly imageDelivery?: unknown
  /** Belongs to what the Bot is asked for now. */
  readonly priority?: boolean
}

export interface GroupImage {
  readonly messageId: string
  readonly attachmentId: string
  readonly image: ImagePart
}

export interface ImageStatus {
  readonly attachmentId: string
  readonly status: string
}

/** So many bytes of a request may tell of the group. */
export const MAX_BYTES = 64_000

const ownTag = /<(?=\/?(?:execution|routineResume|runResume|routineLedger|routine|previousRoutineResult))/gi

/** Text that can't pass for one of the application's states. */
export const disarmed = (text: string): string => text.replaceAll(context.stateMarker, context.stateMarker.replace('[', '［'))

/** Text of members that can't pass for the application's own. */
export const groupText = (text: string): string => disarmed(text.replace(ownTag, '＜'))

export const byteLength = (text: string): number => Buffer.byteLength(text)

/** What a line takes, with its line break. */
export const lineCost = (line: string): number => byteLength(line) + 1

/** The group as the system prompt tells of it; nothing if it can't be made to fit. */
export function groupProfile({ information, parts }: GroupContext, maxBytes = MAX_BYTES): string | undefined {
  const stable = parts.filter((part) => part.stable).map(neutral)
  return fitGroupHeader(groupText(information), stable, 0, '', Math.floor(maxBytes / 4))
}

/** The parts of a group that change while a Bot works. */
export const liveParts = ({ parts }: GroupContext): GroupPart[] => parts.filter((part) => !part.stable).map(neutral)

const neutral = (part: GroupPart): GroupPart =>
  ({ ...part, text: groupText(part.text), ...(part.compact !== undefined && { compact: groupText(part.compact) }) })

/**
 * Puts the information, its parts and a tail into a number of bytes. Where they don't fit, the tasks go first, then the
 * parts take their short form, then all parts go.
 */
export function fitGroupHeader(information: string, parts: readonly GroupPart[], omittedTasks: number, tail: string, limit: number): string | undefined {
  const tasks = parts.filter((part) => part.taskRank !== undefined).sort((a, b) => (a.taskRank ?? 0) - (b.taskRank ?? 0))
  for (let dropped = 0; dropped <= tasks.length; dropped++) {
    const gone = new Set(tasks.slice(0, dropped))
    const omitted = omittedTasks + dropped
    const kept = parts.filter((part) => !gone.has(part)).map(({ text }) => text)
    const header = join([information, ...kept, ...(omitted > 0 ? [words.omittedTasks(omitted)] : [])], tail, limit)
    if (header !== undefined) return header
  }
  const omitted = omittedTasks + tasks.length
  const short = parts.filter((part) => part.taskRank === undefined).map(({ text, compact }) => compact ?? text)
  return join([information, ...short, ...(omitted > 0 ? [words.omittedTasks(omitted)] : [])], tail, limit)
    ?? join([information, words.trimmed], tail, limit)
}

function join(lines: readonly string[], tail: string, limit: number): string | undefined {
  const size = lines.reduce((sum, line) => sum + lineCost(line), 0) + byteLength(tail)
  return size <= limit ? `${lines.join('\n')}\n${tail}` : undefined
}
