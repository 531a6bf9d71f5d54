import * as z from 'zod'

import { countSchema } from '#contract/common/id.ts'
import { type ExecutionStall, ExecutionStallSchema } from '#contract/execution/todo.ts'
import { type ReceiptDelivery, ReceiptDeliverySchema } from '#contract/receipts/delivery.ts'
import { type GroupExecutionReceipt, GroupExecutionReceiptSchema } from '#contract/receipts/receipt.ts'

import type { Database } from '../base/database.ts'
import { objectPayload } from './runEventsRepo.ts'

const cut = (length: number) => z.string().transform((text) => text.slice(0, length))
const modelSchema = z.object({ provider: cut(100), id: cut(200) })
export type ModelName = z.infer<typeof modelSchema>

/** How much of the conversation's plan was left when the run ended. */
const PlanAtEndSchema = z.strictObject({ open: countSchema, total: countSchema })

/** What a reply records of its run, each fact null when it isn't there. */
export interface ReplyFacts {
  model: ModelName | null
  planAtEnd: z.infer<typeof PlanAtEndSchema> | null
  delivery: ReceiptDelivery | null
  groupExecution: GroupExecutionReceipt | null
  /** The step on which the run stopped moving. */
  executionStall: ExecutionStall | null
  /** How often the reply went on after reaching the output limit. */
  outputContinuations: number | null
  /** The project's notes were others than at the run before. */
  projectNotesChanged: boolean
}

export function replyFacts(usage: unknown): ReplyFacts {
  const { runModel, planAtEnd, delivery, groupExecution, executionPause, outputContinuations, projectNotesChanged } = objectPayload(usage)
  const read = <T>(schema: z.ZodType<T>, value: unknown): T | null => schema.safeParse(value).data ?? null
  return {
    model: read(modelSchema, runModel),
    planAtEnd: read(PlanAtEndSchema, planAtEnd),
    delivery: read(ReceiptDeliverySchema, delivery),
    groupExecution: read(GroupExecutionReceiptSchema, groupExecution),
    executionStall: read(ExecutionStallSchema, objectPayload(executionPause).stall),
    outputContinuations: read(z.int().min(1).max(10), outputContinuations),
    projectNotesChanged: projectNotesChanged === true,
  }
}

export function usedMemoryIds(usage: unknown): string[] {
  const { memoryIds } = objectPayload(usage)
  if (!Array.isArray(memoryIds)) return []
  return memoryIds.filter((id: unknown) => typeof id === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(id))
}

/** The models that answered in the child tasks of a run. */
export function childModels(database: Database, rootRunId: string, runId: string, limit: number): ModelName[] {
  const rows = database.all(
    `SELECT DISTINCT usage ->> '$.runModel.provider' AS provider, usage ->> '$.runModel.id' AS id
    FROM task_instances AS task
    JOIN task_attempts AS attempt ON attempt.task_id = task.id
    JOIN runs ON runs.id = attempt.run_id
    JOIN messages ON messages.id = runs.message_id
    WHERE task.root_run_id = ? AND task.parent_run_id = ? AND json_valid(usage) AND usage ->> '$.runModel.id' IS NOT NULL
    LIMIT ?`,
    rootRunId,
    runId,
    limit,
  )
  return rows.flatMap((row) => modelSchema.safeParse(row).data ?? [])
}
