import * as z from 'zod'

import { extensionOf } from '../attachments/fileTypes.ts'
import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'

/** Names a step, a deliverable or a check within one piece of work. */
export const workKey = z.string().regex(/^[A-Za-z0-9_-]{1,40}$/)

const requiredName = z.string().min(1).check(maxLength(80))

/** A file relative to the folder of the work's results. */
export const DeliverablePathSchema = z
  .string()
  .min(1)
  .check(maxLength(200))
  .refine((path) => plainText(path) && !/[\\:]/.test(path) && path.split('/').every(isPathPart))

const isPathPart = (part: string) => part !== '' && part !== '.' && part !== '..'

export const DeliverableKindSchema = z.enum(['md', 'docx', 'xlsx', 'pptx', 'any'])
export type DeliverableKind = z.infer<typeof DeliverableKindSchema>

/** A file that a piece of work has to leave behind. */
export const DeliverableSchema = z.strictObject({
  id: workKey,
  path: DeliverablePathSchema,
  kind: DeliverableKindSchema,
  /** The sections that the document must have. */
  sections: z.array(requiredName).max(20).optional(),
})
export type Deliverable = z.infer<typeof DeliverableSchema>

/** Only "manual" is judged by a person. */
export const AcceptanceCheckSchema = z.enum([
  'exists',
  'sections',
  'citations',
  'manual',
  'minCitations',
  'sectionsSourced',
  'tableColumns',
  'hasChart',
  'fileNaming',
  'gbt7714',
  'verdict',
])
export type AcceptanceCheck = z.infer<typeof AcceptanceCheckSchema>

/** What decides whether a piece of work is done. */
export const AcceptanceSchema = z.strictObject({
  id: workKey,
  check: AcceptanceCheckSchema,
  /** The deliverable that is examined; a manual check may do without. */
  deliverable: workKey.optional(),
  /** For "minCitations". */
  min: z.int().min(1).max(200).optional(),
  /** For "tableColumns". */
  columns: z.array(requiredName).max(20).optional(),
  /** What the person judges. */
  text: z.string().check(maxLength(300)).optional(),
})
export type Acceptance = z.infer<typeof AcceptanceSchema>

const PROSE = ['md', 'docx']

/** The kinds of file that a check can read; a check that is not listed takes any. */
export const ACCEPTANCE_CHECK_KINDS: Partial<Record<AcceptanceCheck, readonly string[]>> = {
  sections: PROSE,
  citations: PROSE,
  minCitations: PROSE,
  sectionsSourced: PROSE,
  gbt7714: PROSE,
  verdict: PROSE,
  tableColumns: ['md', 'docx', 'xlsx'],
  hasChart: ['docx', 'xlsx', 'pptx'],
}

/** The kind of a deliverable, read from its name where it was left open. */
function deliverableKind({ kind, path }: Deliverable): string {
  if (kind !== 'any') return kind
  return DeliverableKindSchema.safeParse(extensionOf(path)).data ?? ''
}

/** Why a check cannot examine a deliverable. */
export function acceptanceTargetIssue(
  { check }: Pick<Acceptance, 'check'>,
  deliverable: Deliverable,
): 'sections_missing' | 'type_mismatch' | undefined {
  if ((check === 'sections' || check === 'sectionsSourced') && !deliverable.sections?.length) return 'sections_missing'
  const kinds = ACCEPTANCE_CHECK_KINDS[check]
  return kinds && !kinds.includes(deliverableKind(deliverable)) ? 'type_mismatch' : undefined
}

/** What one run of a workflow may use. */
export const WorkflowBudgetSchema = z.strictObject({
  costUsd: z.number().nonnegative().optional(),
  modelRequests: z.int().min(1).optional(),
  activeSeconds: z.int().min(30).optional(),
})
export type WorkflowBudget = z.infer<typeof WorkflowBudgetSchema>
