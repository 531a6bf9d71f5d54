/*
 * Keeps one set of run readings for each peer and lends components the reading of a single run.
 * Change events and finished chats pass on their run id for reloading. Without a peer or run,
 * nothing is read.
 */
import { useRpc } from '../../base/rpc.ts'
import { perPeer } from '../../base/stores/perPeer.ts'
import { RunReadings, useRunReading } from '../../base/stores/runReadings.ts'

const READ_MS = 30_000

const turnsOf = perPeer(
  (peer) => new RunReadings(
    (runId, signal) => peer.call('changes.turn', { runId }, { signal, timeoutMs: READ_MS }),
    (reload) => [peer.on('changes.changed', ({ runId }) => reload(runId)), peer.on('chat.done', ({ runId }) => reload(runId))],
  ),
  (turns) => turns.dispose(),
)

/** What a run changed, for as long as a component shows it. */
export function useTurn(runId: string | undefined) {
  const { peer } = useRpc()
  return useRunReading(peer && runId !== undefined ? turnsOf(peer) : undefined, runId ?? '')
}
