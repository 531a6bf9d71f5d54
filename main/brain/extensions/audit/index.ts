/*
 * Turns the finished tool calls of a run into audit entries. When a call ends without an error,
 * the tool's own policy says which paths and addresses that input wants, and each becomes an entry
 * with the conversation, the call and the tool in its detail. What goes wrong on the way is logged
 * and doesn't reach the run.
 */
import { createHash } from 'node:crypto'
import { resolve } from 'node:path'

import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditKind } from '#contract/audit/kind.ts'

import { logFault } from '../../../log/fault.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { defineExtension } from '../extension.ts'

/** What else tools do with files that they read. */
const READINGS: Readonly<Record<string, AuditKind>> = { send: 'file.sent', reveal: 'file.revealed' }

/** Writes down which files and pages a run's tools have read and written. Commands are written down where they run. */
export const extensions = defineExtension((api, brain, run) => {
  const { id: runId, request, tools } = run
  const { bot, topicId: conversationId } = request
  api.on('tool_execution_end', async ({ call: { id: toolCallId, name: toolName, input }, result }) => {
    const { policy, schema } = tools[toolName] ?? {}
    if (result.isError || !policy?.wants || !schema || policy.category === 'list_dir') return
    const append = (kind: AuditKind, detail: AuditDetail): void =>
      void brain.store.audit.append({ botId: bot.id, runId, kind, detail: { conversationId, toolCallId, toolName, ...detail } })
    try {
      const { reads = [], writes = [], urls = [], command } = await policy.wants(schema.parse(input), brain, run)
      if (command) return
      const { primary } = workplaceOf(brain, request)
      // A relative path counts from the primary workplace, and an absolute one stays as it is. An
      // operation that READINGS doesn't list falls back to file.read.
      for (const path of reads) append(READINGS[policy.operation] ?? 'file.read', { path: resolve(primary, path) })
      for (const path of writes) append('file.written', { path: resolve(primary, path) })
      // A search tells itself whom it asked.
      if (policy.operation !== 'read' || toolName === 'web_search') return
      for (const url of urls) append('web.fetched', { domain: new URL(url).hostname, sourceDigest: createHash('sha256').update(url).digest('hex') })
    } catch (error) {
      logFault(brain, { module: 'run', event: 'tool_not_audited', runId, tool: toolName }, error)
    }
  })
})
