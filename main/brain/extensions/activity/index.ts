import * as z from 'zod'

import { CodeAnalysisSchema, ToolSettingsActionSchema, type ToolStatus } from '#contract/tools/toolCall.ts'
import { skillUse } from '#contract/text/skillCommand.ts'
import { errorCode } from '#platform/base/systemError.ts'

import type { RedactedStream } from '../../../log/namedRedaction.ts'
import type { ToolNews } from '../../engine/outlet.ts'
import { languageOf } from '../../language.ts'
import { services as skillsOf } from '../../services/skills/index.ts'
import { argumentFault } from '../../tools/tool.ts'
import { defineExtension } from '../extension.ts'
import { summaryOf, targetOf } from './summaryOf.ts'

/** What a tool tells of its work: how the program ended that it ran, how it read the code, or what it lacked. */
const DetailsSchema = z
  .looseObject({ exitCode: z.int().nullable().optional(), hasFailed: z.boolean().optional(), codeAnalysis: CodeAnalysisSchema.optional(), settingsAction: ToolSettingsActionSchema.optional() })
  .catch({})
type Details = z.infer<typeof DetailsSchema>

interface Step {
  readonly shown: Pick<ToolNews, 'toolCallId' | 'tool' | 'summary' | 'denialReason' | 'yolo'>
  /** Where it is stored, if the run's replies are. */
  readonly recordId: string | undefined
  readonly output: RedactedStream
}

type Ending = Pick<Details, 'exitCode' | 'codeAnalysis' | 'settingsAction'> & { durationMs?: number; denialReason?: string }

/** Shows and stores each tool call of a run, from the moment that the model wants it to its outcome. */
export const extensions = defineExtension((api, brain, { id: runId, outlet, begin, tools, request: { bot } }) => {
  const { store, logger, redactor } = brain
  const open = new Map<string, Step>()
  /** Calls whose arguments could not be read. */
  const unread = new Set<string>()
  /** What a tool did counts, also when nobody can write it down. */
  const write = <Result>(work: () => Result): Result | undefined => {
    try {
      return work()
    } catch (error) {
      logger.warn({ module: 'run', event: 'tool_call_not_stored', runId, code: errorCode(error) })
      return undefined
    }
  }

  const show = ({ shown }: Step, output: string): void => {
    if (output) outlet.tool({ ...shown, phase: 'output', output })
  }
  const end = (id: string, status: ToolStatus, { durationMs: measured = 0, exitCode, codeAnalysis, settingsAction, denialReason: reason }: Ending = {}): void => {
    const step = open.get(id)
    if (!step) return
    open.delete(id)
    show(step, step.output.finish())
    const outcome = { status, durationMs: Math.round(measured), ...(exitCode != null && { exitCode }) }
    const { recordId, shown } = step
    const stored = recordId ? write(() => store.toolCalls.update(recordId, { ...outcome, ...(codeAnalysis && { codeAnalysis }), ...(settingsAction && { settingsAction }), ...(reason && { denialReason: reason }), finishedAt: new Date().toISOString() })) : undefined
    // What the permissions have added meanwhile.
    const { summary, denialReason = reason, yolo } = stored ?? shown
    outlet.tool({ ...shown, summary, ...(denialReason && { denialReason }), ...(yolo && { yolo }), ...(settingsAction && { settingsAction }), ...outcome, phase: 'end' })
  }

  api.on('tool_call', ({ call }) => {
    const { id, name, input } = call
    const skill = skillsOf(brain).skills.readBy(bot.id, call)
    const shown = { toolCallId: id, tool: name, summary: store.redact(skill ? skillUse(skill.name, languageOf(brain)) : summaryOf(input)) }
    const { messageId } = outlet
    const recordId = messageId && write(() => store.toolCalls.create({ ...shown, messageId, status: 'pending' }).id)
    open.set(id, { shown, recordId, output: redactor.stream() })
    outlet.tool({ ...shown, phase: 'start' })
  })
  api.on('message_end', ({ message }) => {
    if (message.role !== 'assistant') return
    for (const part of message.content) if (part.type === 'toolCall' && part.inputError) unread.add(part.id)
  })
  api.on('tool_refused', ({ call: { id, name, input } }) => {
    const tool = tools[name]
    // Nobody has forbidden what could not be understood.
    const isInvalid = unread.has(id) || (tool && argumentFault(tool, input) !== undefined)
    if (isInvalid) end(id, 'error', { denialReason: 'invalid_tool_input' })
    else end(id, 'blocked')
  })
  api.on('turn_start', () => begin({ phase: 'waiting_model' }))
  api.on('tool_execution_start', ({ call }) => {
    begin({ phase: 'executing_tool', tool: call.name, target: store.redact(targetOf(call.input)) })
    const recordId = open.get(call.id)?.recordId
    if (recordId) write(() => store.toolCalls.update(recordId, { status: 'running' }))
  })
  api.on('tool_execution_update', ({ call, text }) => {
    const step = open.get(call.id)
    if (step) show(step, step.output.push(text))
  })
  api.on('tool_execution_end', ({ call, run, result, durationMs }) => {
    const { hasFailed, ...details } = DetailsSchema.parse(result.details ?? {})
    const failure = run.signal.aborted ? 'aborted' : 'error'
    end(call.id, result.isError || hasFailed ? failure : 'done', { ...details, durationMs })
  })
  // Those that still waited for a decision when the run was stopped.
  api.on('agent_settled', () => {
    for (const id of open.keys()) end(id, 'aborted')
  })
})
