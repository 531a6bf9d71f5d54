import type { Session } from '#platform/agent/session.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'

import { defineService } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { runs } from '../../engine/runs.ts'
import type { ToolCall } from '../../tools/tool.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { services as checkpointsOf } from '../checkpoints/index.ts'
import { unfinishedNotes } from '../checkpoints/unfinishedNotes.ts'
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
  const writableOf = (place: Parameters<typeof workplaceOf>[1]): readonly string[] => {
    try {
      return workplaceOf(brain, place).writable
    } catch {
      // It works elsewhere, or nowhere any longer.
      return []
    }
  }
  return {
    /** Whether a Bot works in a folder, given by its real path: what a person changes there now may be written over. */
    async isBusy(folder: string): Promise<boolean> {
      const written = runs(brain).active.flatMap(({ botId, topicId }) => writableOf({ bot: { id: botId }, topicId }))
      const roots = await Promise.all([...new Set(written)].map(realTarget))
      return roots.some((root) => isInside(root, folder) || isInside(folder, root))
    },
    /** The files where the run works, as far as the call may touch them. */
    files(run: RunContext, { leave, signal }: Pick<ToolCall, 'leave' | 'signal'>): WorkFiles {
      return new LocalFiles({ leave, signal, seen: seenIn(run.session), keep: (change) => checkpointsOf(brain).keep(run, change), notes: unfinishedNotes(brain.dataDir) })
    },
  }
})
