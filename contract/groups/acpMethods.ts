/*
 * Describes the calls through which an editor works in a group's topics, as Zod schemas for params
 * and result. Creating or attaching a topic answers with its `topicId`, which `groups.acp.send`
 * then needs beside the `groupId`. Sending answers with a receipt, and that whole receipt, not
 * just a run id, is what the snapshot and cancel calls take as params. Both of these answer with
 * the same snapshot shape.
 */
import * as z from 'zod'

import { MAX_MESSAGE_TEXT } from '../chat/limits.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { MAX_PATH_LENGTH } from '../common/path.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { AcpGroupRunReceiptSchema, AcpGroupSnapshotSchema } from './acpRun.ts'

const group = z.strictObject({ groupId: IdSchema })
/**
 * `extend` keeps the strictness of `group`, so params with an unknown key still fail in the
 * schemas built from this one.
 */
const topic = group.extend({ topicId: IdSchema })
const topicResult = z.strictObject({ topicId: IdSchema })

const metadata = z.strictObject({
  id: IdSchema,
  name: z.string().check(maxLength(200)),
  coordinatorBotId: IdSchema,
  memberBotIds: z.array(IdSchema).min(1).max(100),
  archivedAt: z.string().nullable().optional(),
})

/** The folder that the editor works in, and others that may be read. */
const selection = z.strictObject({ primary: IdSchema, readonly: z.array(IdSchema).max(20) })

/** How an editor works with a group. */
export const AcpGroupMethods = {
  'groups.acp.list': { params: z.strictObject({}), result: z.array(metadata).max(200) },
  'groups.acp.get': { params: group, result: metadata },
  'groups.acp.topics.create': { params: group.extend({ selection, yolo: z.boolean().optional() }), result: topicResult },
  'groups.acp.topics.attach': { params: topic.extend({ cwd: z.string().min(1).check(maxLength(MAX_PATH_LENGTH)) }), result: topicResult },
  'groups.acp.topics.rebind': { params: topic.extend({ selection }), result: z.null() },
  'groups.acp.topics.archive': { params: topic, result: z.null() },
  'groups.acp.send': { params: topic.extend({ text: z.string().trim().min(1).check(maxLength(MAX_MESSAGE_TEXT)) }), result: AcpGroupRunReceiptSchema },
  'groups.acp.snapshot': { params: AcpGroupRunReceiptSchema, result: AcpGroupSnapshotSchema },
  'groups.acp.cancel': { params: AcpGroupRunReceiptSchema, result: AcpGroupSnapshotSchema, timeoutMs: 100_000 },
} as const satisfies MethodTable
