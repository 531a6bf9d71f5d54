import { runAgent, type AgentResult, type AgentRun } from '#platform/agent/run.ts'
import { errorCode } from '#platform/base/systemError.ts'
import { untilAborted } from '#platform/base/wait.ts'

import type { Brain } from '../brain.ts'
import { services as networkOf } from '../services/network/index.ts'
import { loadExtensions, offeredTools } from './agentTools.ts'
import { promptSections } from './prompt.ts'
import type { StoredRun } from './run.ts'
import type { RunContext } from './runContext.ts'
import { resolveModel } from './runModel.ts'
import type { Sessions } from './sessions.ts'

interface Job extends StoredRun, Required<Pick<AgentRun, 'onPiece' | 'takeInput'>>, Pick<RunContext, 'finish' | 'begin'> {}

/** Lets the Bot do what its run was started for, in the session of its topic. */
export async function work(brain: Brain, sessions: Sessions, job: Job, signal: AbortSignal): Promise<AgentResult> {
  const { record, request, outlet, onPiece, takeInput, finish, begin } = job
  // The key ring may take long to answer, and a stop must not wait for it.
  await untilAborted(networkOf(brain).ready(), signal)
  const model = await untilAborted(resolveModel(brain, job.model), signal)
  const session = await sessions.open(record, request)
  const tools = offeredTools(brain, request)
  const extensions = loadExtensions(brain, { id: record.id, request, model, session, outlet, tools, permits: new Map(), signal, finish, begin })
  const sections = promptSections(request.bot)
  request.prompt?.(sections)
  try {
    return await runAgent({
      session, model, input: request.input, signal, extensions, sections, onPiece, takeInput,
      get replySource() {
        return outlet.messageId
      },
    })
  } finally {
    // What is lost of it can be read again in the stored messages.
    await session.flush().catch((error: unknown) => {
      brain.logger.warn({ module: 'run', event: 'session_write_failed', code: errorCode(error) })
    })
  }
}
