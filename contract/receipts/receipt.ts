import * as z from 'zod'

import { RunFileChangeKindSchema } from '../changes/fileChange.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { BUDGET_RAISES_MAX } from '../execution/limits.ts'
import { PlanRelaxationHistorySchema } from '../groups/relaxation.ts'
import { MemoryScopeSchema } from '../memory/memory.ts'
import { CodeAnalysisSchema } from '../tools/toolCall.ts'
import { ReceiptDeliverySchema } from './delivery.ts'

export const RECEIPT_FILES = 10
export const RECEIPT_UNVERIFIED = 10
export const RECEIPT_UNCERTAIN = 10
export const RECEIPT_CHILD_MODELS = 4

/** A tally by key: the keys that count most, and the sum of the rest. */
export const ReceiptBucketsSchema = z.strictObject({
  total: countSchema,
  items: z.array(z.strictObject({ key: z.string().min(1).check(maxLength(300)), count: countSchema })).max(8),
  others: countSchema,
})
export type ReceiptBuckets = z.infer<typeof ReceiptBucketsSchema>

/** Whether a group worked by a plan. */
export const GroupExecutionReceiptSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('plan'),
    steps: countSchema,
    /** The coordinator did a part of the work itself. */
    coordinatorWorked: z.boolean().optional(),
    inProgress: z.boolean().optional(),
    acceptanceRelaxed: z.boolean().optional(),
    relaxations: PlanRelaxationHistorySchema.optional(),
  }),
  /** `completed` is false when no member was given the work. */
  z.strictObject({ kind: z.literal('solo'), completed: z.boolean().optional() }),
])
export type GroupExecutionReceipt = z.infer<typeof GroupExecutionReceiptSchema>

/** A tool call whose outcome is not known. */
export const ReceiptUncertainCallSchema = z.strictObject({
  tool: z.string().min(1).check(maxLength(80)),
  effectClass: z.enum(['idempotent', 'local_effect', 'external']),
  createdAt: datetime,
})
export type ReceiptUncertainCall = z.infer<typeof ReceiptUncertainCallSchema>

const modelReference = z.strictObject({ provider: z.string().check(maxLength(100)), id: z.string().check(maxLength(200)) })

const inputs = z.strictObject({
  /** By folder, domain, service, app and category. */
  files: ReceiptBucketsSchema,
  web: ReceiptBucketsSchema,
  searches: ReceiptBucketsSchema,
  connectors: ReceiptBucketsSchema,
  phone: ReceiptBucketsSchema,
  /** Messages of other conversations. */
  messages: countSchema,
  /** Steps in the Bot's browser. */
  browser: countSchema,
})

const outputs = z.strictObject({
  files: z
    .array(
      z.strictObject({
        path: z.string().min(1).check(maxLength(1024)),
        kind: RunFileChangeKindSchema,
        added: countSchema.nullable(),
        removed: countSchema.nullable(),
      }),
    )
    .max(RECEIPT_FILES),
  filesTotal: countSchema,
  added: countSchema,
  removed: countSchema,
  attachments: countSchema,
  images: countSchema,
})

const cost = z.strictObject({
  /** The same budget also pays for other parts of this work. */
  shared: z.boolean(),
  requests: countSchema,
  tokens: countSchema,
  /** Null when no request had a known price. */
  costUsd: z.number().nonnegative().nullable(),
  unknownCostRequests: countSchema,
  activeMs: countSchema,
  exhaustedReason: z.string().check(maxLength(100)).nullable(),
})

const unverified = z.strictObject({
  items: z
    .array(z.strictObject({ label: z.string().min(1).check(maxLength(200)), source: z.enum(['user', 'agent']) }))
    .max(RECEIPT_UNVERIFIED),
  total: countSchema,
  /** The latest automatic check, when it did not pass. */
  failedCheck: z.enum(['failed', 'blocked']).nullable(),
  openTodos: countSchema,
  todoTotal: countSchema,
})

/** What one run read, changed, asked for and spent, in counts, short labels and paths. */
export const RunReceiptSchema = z.strictObject({
  version: z.literal(1),
  runId: IdSchema,
  messageId: IdSchema,
  botId: IdSchema,
  conversationId: IdSchema,
  groupId: IdSchema.nullable(),
  groupExecution: GroupExecutionReceiptSchema.optional(),
  codeAnalysis: CodeAnalysisSchema.optional(),
  source: z.enum(['chat', 'group_task', 'routine', 'subtask', 'wake']),
  trigger: z.literal('background_finished').optional(),
  backgroundCommandId: IdSchema.optional(),
  outcome: z.enum(['done', 'failed', 'stopped', 'running']),
  reasonCode: z.string().check(maxLength(100)).nullable(),
  startedAt: datetime.nullable(),
  finishedAt: datetime.nullable(),
  inputs,
  outputs,
  approvals: z.strictObject({
    asked: countSchema,
    allowed: countSchema,
    denied: countSchema,
    unanswered: countSchema,
    automatic: countSchema,
  }),
  actions: z.strictObject({
    commands: countSchema,
    failedCommands: countSchema,
    sentDrafts: countSchema,
    delegated: countSchema,
    blocked: countSchema,
  }),
  /** Null for a run without a budget. */
  cost: cost.nullable(),
  model: modelReference.nullable(),
  childTasks: z.strictObject({ total: countSchema, done: countSchema, failed: countSchema, running: countSchema }),
  evidence: z.strictObject({ commands: countSchema, screenshots: countSchema, reviews: countSchema }),
  projectNotesChanged: z.boolean().optional(),
  /** How often the reply went on after reaching the output limit. */
  outputContinuations: countSchema.optional(),
  /** The memories that were put before the model, in their present wording. */
  memories: z
    .strictObject({
      total: countSchema,
      items: z
        .array(
          z.strictObject({
            id: IdSchema,
            scope: MemoryScopeSchema.nullable(),
            text: z.string().check(maxLength(400)).nullable(),
          }),
        )
        .max(20),
    })
    .optional(),
  unverified,
  delivery: ReceiptDeliverySchema.optional(),
  /** For a workflow run that its cost cap stopped. */
  budgetRaise: z
    .strictObject({
      available: z.boolean(),
      capUsd: z.number().positive(),
      raiseUsd: z.number().positive(),
      used: z.int().min(0).max(BUDGET_RAISES_MAX),
      max: z.literal(BUDGET_RAISES_MAX),
    })
    .optional(),
  childModels: z.array(modelReference).max(RECEIPT_CHILD_MODELS).optional(),
  uncertain: z
    .strictObject({ items: z.array(ReceiptUncertainCallSchema).max(RECEIPT_UNCERTAIN), total: countSchema })
    .optional(),
})
export type RunReceipt = z.infer<typeof RunReceiptSchema>
