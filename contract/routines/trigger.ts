/*
 * Describes when a routine starts by itself, in three layers: the trigger that is sent in, the
 * state kept between checks, and the stored trigger that joins both under an id. The `kind`
 * literal picks the member of the union, and parsing fills in the defaults, so later code reads
 * complete settings. Rules that span several values, such as no duplicates or a lone appointment,
 * sit in refinements on the lists.
 */
import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { CanonicalTimeSchema } from '../common/time.ts'
import { TimezoneSchema } from '../common/timezone.ts'

/** Minute, hour, day of month, month and day of week, all in digits. */
export const CronExpressionSchema = z
  .string()
  .trim()
  .check(maxLength(200))
  .refine((text) => text.split(/\s+/).length === 5 && /^[\d*,/\-\s]+$/.test(text), 'Expected five numeric cron fields')

export const OnceTriggerSchema = z.strictObject({ kind: z.literal('once'), at: CanonicalTimeSchema, timezone: TimezoneSchema })

/**
 * Only the three listed intervals pass, so 10 is refused, and a missing one becomes 15.
 */
export const ConnectionTriggerSchema = z.strictObject({
  kind: z.literal('connection'),
  connectorId: IdSchema,
  check: z.enum(['github.assigned_issues', 'github.pr_comments']),
  intervalMin: z.literal([5, 15, 60]).default(15),
})

/**
 * The lead time runs from one minute to a day (1440). It is filled in with 15 for 'new_event' too,
 * so its presence says nothing about the event. Calendar ids are compared exactly: ['a', 'a']
 * makes a set of 1 against a length of 2 and is refused.
 */
export const CalendarTriggerSchema = z.strictObject({
  kind: z.literal('calendar'),
  connectorId: IdSchema,
  event: z.enum(['before_start', 'new_event']),
  minutesBefore: z.int().min(1).max(1440).default(15),
  /** None are all of the connection. */
  calendarIds: z
    .array(z.string().min(1).check(maxLength(4096)))
    .max(100)
    .refine((ids) => new Set(ids).size === ids.length, 'Duplicate calendar')
    .default([]),
})

/**
 * One half of an owner/name pair. The lookahead refuses a half that is just '.' or '..', so '../b'
 * fails while '..a/b' passes. A slash is not among the allowed characters, so the full pattern
 * takes exactly one. String.raw keeps the backslashes for the RegExp built from this text.
 */
const repositoryPart = String.raw`(?!\.{1,2}(?:/|$))[A-Za-z0-9_.-]+`

/** No longer offered; a stored one can still be shown. */
const GithubTriggerSchema = z.strictObject({
  kind: z.literal('github'),
  connectorId: IdSchema,
  repository: z.string().trim().check(maxLength(201)).regex(new RegExp(`^${repositoryPart}/${repositoryPart}$`)),
  event: z.enum(['issue', 'pull_request', 'mention']),
})

/** When a routine starts by itself. */
export const RoutineTriggerInputSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('cron'), expr: CronExpressionSchema, timezone: TimezoneSchema }),
  z.strictObject({
    kind: z.literal('folder'),
    path: AbsolutePathSchema,
    events: z.enum(['new', 'new_and_changed']).default('new'),
    pattern: z.string().trim().min(1).check(maxLength(200)).default('*'),
    recursive: z.boolean().default(false),
    cooldownMin: z.int().min(1).max(60).default(5),
  }),
  OnceTriggerSchema,
  ConnectionTriggerSchema,
  CalendarTriggerSchema,
  GithubTriggerSchema,
])

/**
 * From 1 to 32 triggers, and an empty list fails. A 'once' passes only alone: next to a cron
 * trigger it is refused, and so are two of them together.
 */
export const RoutineTriggersInputSchema = z
  .array(RoutineTriggerInputSchema)
  .min(1)
  .max(32)
  .refine((triggers) => triggers.length === 1 || triggers.every(({ kind }) => kind !== 'once'), 'A once appointment must be the only trigger')

/** Stands for something that a check found, whose content is not kept. */
export const ItemKeySchema = z.string().regex(/^[0-9a-f]{32}$/)

/**
 * Both slashes separate segments here, whatever the system, so 'a\\..\\b' is refused like
 * 'a/../b'. An empty segment fails as well, which rules out 'a//b' and a trailing slash. A drive
 * prefix fails even without a slash after it, as in 'C:a'.
 */
const isRelative = (path: string): boolean =>
  !/[\0\r\n]/.test(path) && !/^(?:\/|[A-Za-z]:)/.test(path) && path.split(/[/\\]/).every((segment) => !['', '.', '..'].includes(segment))

/**
 * Each path may appear once, so a snapshot can be turned into a map by path without losing an
 * entry. The comparison is exact: 'a' and 'A' are two paths.
 */
export const FolderSnapshotSchema = z.strictObject({
  entries: z
    .array(z.strictObject({ relativePath: z.string().min(1).check(maxLength(32_768)).refine(isRelative), size: countSchema, mtimeMs: z.number().nonnegative() }))
    .max(10_000)
    .refine((entries) => new Set(entries.map(({ relativePath }) => relativePath)).size === entries.length, 'Duplicate path'),
  at: CanonicalTimeSchema,
  /** It holds all that is in the folder. */
  complete: z.boolean(),
})

/** What the brain remembers of a trigger between its checks. */
export const RoutineTriggerStateSchema = z.strictObject({
  github: z
    .strictObject({
      startedAt: CanonicalTimeSchema.optional(),
      since: CanonicalTimeSchema,
      lastPolledAt: CanonicalTimeSchema.optional(),
      seen: z.array(z.string().min(1).check(maxLength(240))).max(500).default([]),
    })
    .optional(),
  connection: z
    .strictObject({
      checkedAt: CanonicalTimeSchema,
      seen: z.array(z.strictObject({ key: ItemKeySchema, count: countSchema.optional(), at: CanonicalTimeSchema })).max(500),
    })
    .optional(),
  calendar: z
    .strictObject({
      checkedAt: CanonicalTimeSchema,
      seen: z.array(ItemKeySchema).max(1000),
      seenUntil: CanonicalTimeSchema,
      /** Events that it has started a run for, until they begin. */
      fired: z.array(z.strictObject({ key: ItemKeySchema, start: CanonicalTimeSchema })).max(500),
      nextDueAt: CanonicalTimeSchema.nullable(),
    })
    .optional(),
  /** When a single appointment was used up. */
  consumedAt: CanonicalTimeSchema.nullable().optional(),
  snapshot: FolderSnapshotSchema.optional(),
  lastScheduledAt: CanonicalTimeSchema.nullable().optional(),
  lastTriggeredAt: CanonicalTimeSchema.nullable().optional(),
  /** Changed files that wait for the next run. */
  pendingPaths: z.array(AbsolutePathSchema).max(50).optional(),
  pendingCount: countSchema.optional(),
  folderBatchId: z.string().regex(/^[0-9a-f]{64}$/).optional(),
})

/**
 * The config goes through the same schema as new input, so tightening that schema also makes
 * stored triggers fail to parse. The state must be present, but {} is enough, since each of its
 * parts is optional.
 */
export const RoutineTriggerSchema = z.strictObject({
  id: IdSchema,
  routineId: IdSchema,
  config: RoutineTriggerInputSchema,
  state: RoutineTriggerStateSchema,
  createdAt: CanonicalTimeSchema,
})
export type RoutineTrigger = z.infer<typeof RoutineTriggerSchema>
