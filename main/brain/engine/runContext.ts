import type { Grant } from '#contract/approvals/grant.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'
import type { ExecutionLimits } from '#contract/execution/limits.ts'
import type { RoutinePreauthInput } from '#contract/routines/preauthorization.ts'
import type { Run as RunRecord } from '#contract/runs/run.ts'
import type { AgentInput } from '#platform/agent/run.ts'
import type { Session } from '#platform/agent/session.ts'
import type { ModelMessage } from '#platform/models/message.ts'

import type { GroupContext } from '../extensions/context/groupContext.ts'
import type { Tool, Tools } from '../tools/tool.ts'
import type { Permit } from './authorization.ts'
import type { Doing } from './doing.ts'
import type { Outlet } from './outlet.ts'
import type { ModelChoice, RunModel } from './runModel.ts'

/** What a run comes from; all that is left out is not so. */
export type RunCause = Partial<
  Pick<RunRecord, 'userMessageId' | 'groupId' | 'taskId' | 'cycleId' | 'parentRunId' | 'afterRunId' | 'triggerKey' | 'automatic' | 'ancestry'>
>

/** What it means to work as a member of a group. */
export interface GroupPart {
  readonly isCoordinator: boolean
  /** What the Bot is to know of its group, asked for anew before each request of its model. */
  readonly context: (signal: AbortSignal) => Promise<GroupContext>
}

/** A run as its caller wants it. Only the first lines are always needed. */
export interface RunRequest {
  readonly kind: RunRecord['kind']
  readonly bot: Bot
  readonly topicId: string
  /** What the model is to work on. Without any it goes on from where its session ended. */
  readonly input: readonly AgentInput[]
  /** Says where the text, the tool calls and the end go. Called in the transaction that stores the run, for messages of its own. */
  readonly outlet: (run: RunRecord) => Outlet

  /** A stored run that still waits is taken up by its id. */
  readonly id?: string
  readonly cause?: RunCause
  /** The message that keeps the reply, for an outlet with one. */
  readonly messageId?: string
  /** Else the topic's own, or the Bot's. */
  readonly model?: ModelChoice
  /** The topic has no earlier messages. */
  readonly startsTopic?: boolean
  /** Changes what the system prompt says, section by section. */
  readonly prompt?: (sections: Map<string, string>) => void
  /** Leaves tools out; as a rule all are offered. */
  readonly offers?: (tool: Tool, name: string) => boolean
  readonly limits?: Partial<ExecutionLimits>
  /** The routine that it works for, with what the person allowed it beforehand. */
  readonly routine?: {
    readonly runId: string
    readonly source: 'routine' | 'trial'
    readonly preauthorized: readonly Pick<Grant, 'category' | 'scope'>[]
    /** Keeps what the person allows it from now on. */
    readonly preauthorize?: (operation: RoutinePreauthInput) => void
  }
  /** What becomes of a question to the person that nobody answers in time: it can still be answered, unless it expires. */
  readonly lateApproval?: 'expires'
  /** The Bot's part in the group whose topic this is. Nobody has to give it: it follows from the topic. */
  readonly group?: GroupPart
  /** How the Bot remembers a message of the topic that it had no part in; none leaves it out. */
  readonly recall?: (message: Message) => ModelMessage | undefined
}

/** A run at work, as its tools and extensions see it. */
export interface RunContext {
  readonly id: string
  readonly request: RunRequest
  readonly model: RunModel
  readonly session: Session
  readonly outlet: Outlet
  /** Those offered to this run. */
  readonly tools: Tools
  /** By the id of a call, exactly what was allowed. Nothing else runs. */
  readonly permits: Map<string, Permit>
  /** Aborts when the run is to end. */
  readonly signal: AbortSignal
  /** Ends the run as done, for this reason. */
  readonly finish: (stopReason: string) => void
  /** Says what the run does from now on. */
  readonly begin: (doing: Doing) => void
}
