import type { Brain } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import type { Versions } from './versions.ts'

const DAY_MS = 24 * 3_600_000
const KEPT_DAYS = 30
/** When there is more than this, the oldest go before their time; what is of today always stays. */
const MAX_BYTES = 5 * 1024 ** 3

/** Lets go of what runs changed long ago, in short steps. That they changed files stays on record. */
export async function* letGo(brain: Brain, versions: Versions): AsyncGenerator<void> {
  const { fileCheckpoints, runFileChanges } = brain.store
  const active = new Set(runs(brain).active.map(({ id }) => id))
  for (let days = KEPT_DAYS; days > 0; days--) {
    const cutoff = new Date(Date.now() - days * DAY_MS).toISOString()
    while (fileCheckpoints.expireBefore(cutoff, active).length > 0) yield
    while (runFileChanges.expire(cutoff).length > 0) yield
    if (fileCheckpoints.reservedBytes() <= MAX_BYTES) break
  }
  for await (const run of versions.runs()) {
    if (!active.has(run.runId) && !fileCheckpoints.needsVersions(run.runId)) await versions.remove(run)
    yield
  }
}
