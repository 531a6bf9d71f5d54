/*
 * Reads what one turn changed, either for a run that is named or for the latest one of a
 * conversation. A conversation without a run gives the empty turn.
 */
import { services as checkpointsOf } from '../../services/checkpoints/index.ts'
import { emptyTurn } from '../../services/checkpoints/turns.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'changes.turn': async (wanted, { signal }) => {
    const runId = 'runId' in wanted ? wanted.runId : latestRun(wanted)
    return runId === undefined ? emptyTurn : checkpointsOf(brain).turns.read(runId, signal)

    function latestRun({ conversationKey, topicId }: Exclude<typeof wanted, { runId: string }>): string | undefined {
      const [kind, id = ''] = conversationKey.split(':')
      // For a group the topic is ignored. Elsewhere a given topic narrows the search to that
      // conversation, and without one the latest run of the Bot counts.
      const place = kind === 'group' ? { groupId: id } : topicId === undefined ? {} : { conversationId: topicId }
      return brain.store.runFileChanges.latestRun({ botId: id, ...place })
    }
  },
}))
