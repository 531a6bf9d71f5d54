/*
 * Sorts audit kinds into the types by which the log can be filtered. The same mapping decides
 * which kinds are asked for, which entries are shown and what is counted for a type, so the
 * numbers and the list follow one rule. Kinds are matched by their beginning, in the order of a
 * table.
 */
import type { AuditEntry } from '#contract/audit/entry.ts'
import { type AuditKind, AuditKindSchema } from '#contract/audit/kind.ts'
import type { AuditCountBucket } from '#contract/audit/methods.ts'

import type { IconName } from '../kit/Icon.tsx'
import type { TileTone } from '../kit/IconTile.tsx'

/** What the activity log can be narrowed to; commands in the background have a list of their own. */
export const activityTypes = [
  'all', 'approval', 'scheduling', 'run', 'file', 'web', 'send', 'connectors', 'phone', 'collaboration', 'identity', 'background',
] as const
export type ActivityType = (typeof activityTypes)[number]
/**
 * 'all' is no filter and 'background' is not reached through audit kinds, so no entry can belong
 * to either.
 */
export type ActivityGroup = Exclude<ActivityType, 'all' | 'background'>

export const activityMarks: Readonly<Record<ActivityType, { icon: IconName; tone: TileTone }>> = {
  all: { icon: 'audit', tone: 'teal' },
  approval: { icon: 'shield', tone: 'amber' },
  scheduling: { icon: 'clock', tone: 'violet' },
  run: { icon: 'terminal', tone: 'gray' },
  file: { icon: 'file', tone: 'blue' },
  web: { icon: 'globe', tone: 'teal' },
  send: { icon: 'send', tone: 'pink' },
  connectors: { icon: 'link', tone: 'green' },
  phone: { icon: 'phone', tone: 'violet' },
  collaboration: { icon: 'users', tone: 'pink' },
  identity: { icon: 'settings', tone: 'gray' },
  background: { icon: 'server', tone: 'gray' },
}

/** By the beginning of an entry's kind; the first that fits decides. */
const groups: readonly (readonly [beginning: string, group: ActivityGroup])[] = [
  ['approval.', 'approval'], ['policy.', 'approval'], ['grant.', 'approval'], ['permissions.', 'approval'], ['yolo.', 'approval'],
  ['routine.', 'scheduling'],
  ['file.sent', 'send'], ['feedback.', 'send'], ['search.', 'web'],
  ['file.', 'file'], ['topic.folder.', 'file'], ['group.folder.', 'file'], ['outputs.', 'file'],
  ['web.', 'web'], ['browser.', 'web'], ['image.loaded', 'web'], ['network.', 'web'],
  ['connector.', 'connectors'], ['plugin.', 'connectors'], ['credential.', 'connectors'], ['secret.', 'connectors'], ['capability.', 'connectors'],
  ['phone.', 'phone'], ['remote.', 'phone'],
  ['collaboration.', 'collaboration'], ['group.', 'collaboration'], ['messages.', 'collaboration'], ['vesk.', 'collaboration'], ['team.', 'collaboration'],
  ['oauth.', 'identity'], ['provider.', 'identity'], ['bot.', 'identity'], ['builtin.', 'identity'], ['memory.', 'identity'], ['skill.', 'identity'],
  ['import.', 'identity'], ['topic.', 'identity'], ['personal_todo.', 'identity'],
]

/**
 * The order of the table matters: 'file.sent' meets its own row before 'file.' and becomes 'send',
 * while 'file.read' goes on to 'file'. In the same way 'group.folder.' has to stand before
 * 'group.'. A kind that no row fits, such as 'exec.finished', falls to 'run'.
 */
export const activityGroup = ({ kind }: { kind: AuditKind }): ActivityGroup => groups.find(([beginning]) => kind.startsWith(beginning))?.[1] ?? 'run'

const MAX_STREAMS = 12

/** The kinds to ask for, each by itself; nothing stands for all at once. */
export function kindsOf(type: ActivityType): readonly (AuditKind | undefined)[] {
  const kinds = type === 'all' ? [] : AuditKindSchema.options.filter((kind) => activityGroup({ kind }) === type)
  // An undefined kind means one query without a kind filter. That is the answer for 'all', for
  // 'background', which no kind matches, and for a type with more than 12 kinds. What comes back
  // is then mixed, so the reader must still pass each entry through isShown.
  return kinds.length > 0 && kinds.length <= MAX_STREAMS ? kinds : [undefined]
}

const BOOKKEEPING: ReadonlySet<AuditKind> = new Set(['tool.journal.started', 'tool.journal.finished', 'delivery.evidence'])

/**
 * Two tests must both hold: the type fits, and the entry is neither marked internal nor
 * bookkeeping, unless internal ones are wanted.
 */
export const isShown = ({ kind, detail }: Pick<AuditEntry, 'kind'> & { detail: { internal?: boolean | undefined } }, type: ActivityType, showsInternal: boolean): boolean =>
  (type === 'all' || activityGroup({ kind }) === type) && (showsInternal || !(detail.internal || BOOKKEEPING.has(kind)))

/** How many entries there are of each type. */
export function countTypes(buckets: readonly AuditCountBucket[], showsInternal: boolean): Readonly<Record<ActivityType, number>> {
  const countOf = (type: ActivityType): number =>
    buckets
      .filter(({ source, kind, internal }) => (source === 'audit' ? kind !== null && isShown({ kind, detail: { internal } }, type, showsInternal) : source === type))
      .reduce((sum, { count }) => sum + count, 0)
  // Object.assign with spread arguments returns any, so the compiler does not check the result; it
  // is complete because it is built from activityTypes.
  return Object.assign({}, ...activityTypes.map((type) => ({ [type]: countOf(type) })))
}
