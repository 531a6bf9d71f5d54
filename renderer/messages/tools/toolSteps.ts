import type { Approval } from '#contract/approvals/approval.ts'
import type { ToolCallRecord } from '#contract/tools/toolCall.ts'

import type { LiveToolStep } from '../../activity/localActivity.ts'
import { toolTarget } from '../../wording/toolPaths.ts'
import { isFolderAdded, isPlanReadOnly, toolSummaryLabel } from '../../wording/toolSteps.ts'

/** A tool call as a message shows it: what is stored of it and what it does right now, in one. */
export type ShownTool = Omit<ToolCallRecord, 'id' | 'createdAt' | 'finishedAt'> & Partial<Pick<LiveToolStep, 'output' | 'waitingFor'>>

/** A whole request with its card, or what is stored of one that ended. */
export type StepApproval = Approval | NonNullable<ToolCallRecord['approval']>

export interface ToolStep {
  tool: ShownTool
  /** Counted from 1; it stays when the step moves to another place. */
  number: number
  target?: string | undefined
  approval?: StepApproval | undefined
}

export const isRequest = (approval: StepApproval): approval is Approval => 'id' in approval

const ACCESS: ReadonlyMap<string, string> = new Map([
  ['read_file', 'read'],
  ['list_dir', 'read'],
  ['write_file', 'write'],
  ['edit_file', 'write'],
])

const isOpen = ({ status }: { status: string }): boolean => status === 'pending' || status === 'running'

/** The steps of a message in order, and the requests that have none of their own. */
export function toolSteps(
  messageId: string,
  records: readonly ToolCallRecord[],
  live: readonly LiveToolStep[],
  requests: readonly Approval[],
): { steps: ToolStep[]; unmatched: Approval[] } {
  const merged = new Map<string, ShownTool>(records.map((record) => [record.toolCallId, record]))
  for (const step of live) {
    if (step.messageId !== messageId) continue
    const stored = merged.get(step.toolCallId)
    // What is stored of a call that ended is the last word on it.
    merged.set(step.toolCallId, stored && !isOpen(stored) ? { ...step, ...stored } : { ...stored, ...step })
  }
  const own = requests.filter((request) => request.messageId === messageId)
  const chosen = chooseRequests(own)
  const steps = Array.from(merged.values(), (tool, index) => toStep(tool, index + 1, chosen.get(tool.toolCallId)))
  const unmatched = new Map(
    own
      .filter((request) => {
        const isOther = chosen.get(request.toolCallId)?.id !== request.id
        return !merged.has(request.toolCallId) || (request.status === 'pending' && isOther)
      })
      .map((request) => [request.id, request]),
  )
  return { steps, unmatched: [...unmatched.values()] }
}

/** By its call: the request that waits for an answer, else the latest. */
function chooseRequests(requests: readonly Approval[]): Map<string, Approval> {
  const chosen = new Map<string, Approval>()
  for (const request of requests) {
    const isHeld = chosen.get(request.toolCallId)?.status === 'pending' && request.status !== 'pending'
    if (!isHeld) chosen.set(request.toolCallId, request)
  }
  return chosen
}

function toStep(tool: ShownTool, number: number, request: Approval | undefined): ToolStep {
  const wasRemembered = request?.directRunRemember && request.status === 'allowed' && tool.approval?.remembered
  const approval = wasRemembered ? { ...request, remembered: true } : (request ?? tool.approval)
  const access = ACCESS.get(tool.tool)
  const target = request?.facts.find(({ kind }) => kind === access)?.value ?? targetOf(tool)
  if (approval && isFolderAdded(approval.explanation)) {
    return { tool: { ...tool, status: 'aborted' }, number, target, approval: { ...approval, status: 'cancelled' } }
  }
  const wasDeclined =
    tool.status === 'error' &&
    approval?.status === 'denied' &&
    approval.explanation?.some(({ code, effect }) => code === 'approval_user_denied' && effect === 'deny')
  return { tool: wasDeclined ? { ...tool, status: 'blocked', denialReason: 'approval_user_denied' } : tool, number, target, approval }
}

/** A summary names what the call is about, unless it tells what came of it. */
function targetOf(tool: ShownTool): string | undefined {
  if (toolSummaryLabel(tool) || isPlanReadOnly(tool)) return undefined
  return toolTarget(tool.tool, tool.summary) ?? tool.summary
}
