import { randomUUID } from 'node:crypto'
import { basename } from 'node:path'

import * as z from 'zod'

import { scopeOf } from '../../services/execution/plans.ts'
import { services as noticesOf } from '../../services/notices/index.ts'
import { defineExtension } from '../extension.ts'

const SentFileSchema = z.object({ path: z.string() })

/** Tells the person when a reply speaks of a file that the Bot could not attach to it. */
export const extensions = defineExtension((api, brain, run) => {
  /** Names of files that are still missing. */
  const missing = new Set<string>()

  api.on('tool_execution_end', ({ call: { name, input }, result }) => {
    const file = name === 'send_file' ? SentFileSchema.safeParse(input).data : undefined
    if (!file) return
    if (result.isError) missing.add(basename(file.path))
    else missing.delete(basename(file.path))
  })
  api.on('agent_settled', ({ outcome }) => {
    const { text, messageId } = run.outlet
    if (outcome !== 'completed' || messageId === undefined || ![...missing].some((name) => speaksOf(text, name))) return
    noticesOf(brain).tell({ ...scopeOf(run), id: randomUUID(), runId: run.id, createdAt: new Date().toISOString(), kind: 'attachment_delivery_missing' })
  })
})

/** Whether the name stands there by itself and not within another. */
const speaksOf = (text: string, name: string): boolean =>
  text.split(name).some((before, index, parts) => index < parts.length - 1 && !/[\w.-]$/.test(before) && !/^[\w-]/.test(parts[index + 1] ?? ''))
