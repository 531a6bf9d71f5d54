import type { Session } from '#platform/agent/session.ts'

import { defineService } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import type { ToolCall } from '../../tools/tool.ts'
import { services as checkpointsOf } from '../checkpoints/index.ts'
import { LocalFiles } from './localFiles.ts'
import type { WorkFiles } from './workFiles.types.ts'

/** Knows where each run's work happens. All places so far are on this computer. */
export const services = defineService((brain) => {
  const seen = new WeakMap<Session, Map<string, string>>()
  const seenIn = (session: Session): Map<string, string> => {
    const known = seen.get(session) ?? new Map<string, string>()
    seen.set(session, known)
    return known
  }
  return {
    /** The files where the run works, as far as the call may touch them. */
    files(run: RunContext, { leave, signal }: Pick<ToolCall, 'leave' | 'signal'>): WorkFiles {
      return new LocalFiles({ leave, signal, seen: seenIn(run.session), keep: (change) => checkpointsOf(brain).recorderOf(run).keep(change) })
    },
  }
})
