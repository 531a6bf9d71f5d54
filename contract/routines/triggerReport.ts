/*
 * Describes what a run is told about its own start: a reason, the planned time, and details for
 * the kinds of trigger that have them. The lists are capped and come with separate counts, so a
 * report stays small however much was found. Nothing here ties the reason to the detail parts, so
 * a reader must cope with a 'github' reason that has no github part.
 */
import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { CanonicalTimeSchema, datetime } from '../common/time.ts'

/**
 * The same pattern as in trigger.ts. Change both together, or a repository accepted for a trigger
 * could fail in its report.
 */
const repositoryPart = String.raw`(?!\.{1,2}(?:/|$))[A-Za-z0-9_.-]+`

const GithubTriggerMessageSchema = z.strictObject({
  repository: z
    .string()
    .trim()
    .check(maxLength(201))
    .regex(new RegExp(`^${repositoryPart}/${repositoryPart}$`)),
  event: z.enum(['issue', 'pull_request', 'mention']),
  events: z
    .array(
      z.strictObject({
        id: z.string().min(1).check(maxLength(240)),
        title: z.string().check(maxLength(1000)),
        url: z.url({ protocol: /^https$/, hostname: /^github\.com$/ }),
        at: datetime,
      }),
    )
    .max(50),
  /** All that were found, of which the list may hold only some. */
  total: countSchema,
})

const ConnectionTriggerMessageSchema = z.strictObject({
  connectorName: z.string().check(maxLength(200)),
  check: z.enum(['github.assigned_issues', 'github.pr_comments']),
  changed: countSchema,
})

/**
 * Unlike in the trigger's settings, minutesBefore has no default here, so it stays absent when it
 * isn't sent.
 */
const CalendarTriggerMessageSchema = z.strictObject({
  event: z.enum(['before_start', 'new_event']),
  minutesBefore: z.int().min(1).max(1440).optional(),
  events: z
    .array(
      z.strictObject({
        title: z.string().check(maxLength(512)),
        start: CanonicalTimeSchema,
        end: CanonicalTimeSchema.nullable(),
        calendarName: z.string().check(maxLength(512)),
        allDay: z.boolean(),
      }),
    )
    .max(20),
  total: countSchema,
})

/** What started a routine's run, as the run's first message tells it. */
export const RoutineTriggerReportSchema = z.strictObject({
  routineRunId: IdSchema,
  reason: z.enum(['cron', 'folder', 'once', 'github', 'connection', 'calendar', 'manual', 'trial', 'catchup']),
  github: GithubTriggerMessageSchema.optional(),
  connection: ConnectionTriggerMessageSchema.optional(),
  calendar: CalendarTriggerMessageSchema.optional(),
  scheduledFor: CanonicalTimeSchema,
  /** Files that a watched folder saw change, and how many more than these. */
  paths: z.array(AbsolutePathSchema).max(50),
  extraCount: countSchema,
})
export type RoutineTriggerReport = z.infer<typeof RoutineTriggerReportSchema>
