import { relative } from 'node:path'

import { changedPath } from '#contract/changes/status.ts'
import type { ChangesTurn, TurnFile } from '#contract/changes/turn.ts'
import { isInside } from '#platform/base/isInside.ts'
import { type LineCounts, openComparing } from '#platform/files/compare.ts'
import type { FileChange } from '#store/files/runFileChangesRepo.ts'

import type { Brain } from '../../brain.ts'
import type { RunOfBot, Versions } from './versions.ts'

const MAX_FILES = 500
/** Counts that are remembered, as pages ask for a turn again with each of its changes. */
const MAX_KNOWN = 5000

export const emptyTurn: ChangesTurn = { runId: null, botId: null, root: null, files: [], total: 0, truncated: false }

/** What runs changed, for people to see. */
export class Turns {
  readonly #brain: Brain
  readonly #versions: Versions
  readonly #comparing = openComparing()
  readonly #known = new Map<string, LineCounts>()

  constructor(brain: Brain, versions: Versions) {
    this.#brain = brain
    this.#versions = versions
    brain.onStop(() => this.#comparing[Symbol.asyncDispose]())
  }

  async read(runId: string, signal: AbortSignal): Promise<ChangesTurn> {
    const { runFileChanges, fileCheckpoints, runs } = this.#brain.store
    const botId = runs.get(runId)?.botId ?? runFileChanges.botOf(runId)
    if (botId === undefined) return emptyTurn
    const restored = fileCheckpoints.restoredRunPaths(runId)
    const all = runFileChanges.summarize(runId).filter((change) => hasEffect(change) && changedPath.safeParse(change.path).success)
    const changes = all.filter(({ path }) => !restored.has(path))
    const listed = changes.slice(0, MAX_FILES)
    const root = rootOf(all)
    const counts = await this.#count({ runId, botId }, listed, signal)
    const checkpoint = fileCheckpoints.capture(runId)
    return {
      ...(checkpoint && { checkpoint }), runId, botId, root,
      files: listed.map((change, index) => turnFile(change, root, counts[index])),
      total: changes.length, truncated: changes.length > listed.length,
      ...(restored.size > 0 && { restoredCount: restored.size }),
    }
  }

  /** Nothing for versions that weren't kept. */
  async #count(run: RunOfBot, changes: readonly FileChange[], signal: AbortSignal): Promise<(LineCounts | undefined)[]> {
    const keys = changes.map((change) => (isKept(change) ? `${change.beforeRef}:${change.afterRef}` : undefined))
    const missing = changes.filter((_, index) => !this.#known.has(keys[index] ?? '') && keys[index] !== undefined)
    const files = missing.map(({ beforeRef, afterRef }) => ({ before: this.#versions.file(run, beforeRef), after: this.#versions.file(run, afterRef) }))
    const counted = files.length > 0 ? await this.#comparing.call('count', files, signal) : []
    for (const [index, counts] of counted.entries()) if (counts) this.#known.set(`${missing[index]?.beforeRef}:${missing[index]?.afterRef}`, counts)
    const found = keys.map((key) => (key === undefined ? undefined : this.#known.get(key)))
    for (const oldest of this.#known.keys()) {
      if (this.#known.size <= MAX_KNOWN) break
      this.#known.delete(oldest)
    }
    return found
  }
}

/** What was made and removed again leaves nothing to show. */
export const hasEffect = ({ kind, beforeRef, afterRef, beforeMode, afterMode }: FileChange): boolean =>
  kind === 'command' || beforeRef !== afterRef || beforeMode !== afterMode

/** Whether each version that there was can still be read. */
const isKept = ({ beforeRef, afterRef, beforeMode, afterMode }: FileChange): boolean =>
  (beforeRef !== null) === (beforeMode !== null) && (afterRef !== null) === (afterMode !== null) && (beforeRef ?? afterRef) !== null

/** The folder in which the run changed most. */
function rootOf(changes: readonly FileChange[]): string | null {
  const byRoot = [...Map.groupBy(changes, ({ root }) => root)].sort(([, a], [, b]) => b.length - a.length)
  return byRoot[0]?.[0] ?? null
}

function turnFile({ path, kind }: FileChange, root: string | null, counts: LineCounts | undefined): TurnFile {
  const hasLines = counts !== undefined && !counts.isBinary
  return {
    path, kind,
    displayPath: root !== null && isInside(root, path) ? relative(root, path).replaceAll('\\', '/') : path,
    added: hasLines ? counts.added : null,
    removed: hasLines ? counts.removed : null,
    binary: counts?.isBinary ?? false,
    diffAvailable: counts !== undefined,
  }
}
