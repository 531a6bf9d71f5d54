/*
 * Turns the stored changes of a run into what pages show: a list of files with line counts, the
 * diff of one file, a range of its lines or a whole version. Comparing and reading lines go to a
 * comparer that lives until the brain stops and is handed files from the kept versions. Requests
 * for one file first look up its change and the run's Bot, without which no version can be found.
 * Line counts are remembered across calls, so a list that is read again only has new pairs of
 * versions counted.
 */
import { relative } from 'node:path'

import type * as z from 'zod'

import type { ChangesDiff, ChangesLinesSchema } from '#contract/changes/diff.ts'
import { changedPath } from '#contract/changes/status.ts'
import type { ChangesTurn, TurnFile } from '#contract/changes/turn.ts'
import { dropOldest } from '#platform/base/dropOldest.ts'
import { isInside } from '#platform/base/isInside.ts'
import { type LineCounts, openComparing } from '#platform/files/compare.ts'
import type { FileChange } from '#store/files/runFileChangesRepo.ts'

import type { Brain } from '../../brain.ts'
import { services as officeOf } from '../office/index.ts'
import type { RunOfBot, Versions } from './versions.ts'

const MAX_FILES = 500
/** Counts that are remembered, as pages ask for a turn again with each of its changes. */
const MAX_KNOWN = 5000

/**
 * The answer for a run whose Bot isn't known from the run itself nor from its changes.
 */
export const emptyTurn: ChangesTurn = { runId: null, botId: null, root: null, files: [], total: 0, truncated: false }

/** What runs changed, for people to see. */
export class Turns {
  readonly #brain: Brain
  readonly #versions: Versions
  readonly #comparing = openComparing()
  /**
   * By the refs before and after. A ref is the hash of the contents, so an entry doesn't go out of
   * date and serves equal pairs in other files too.
   */
  readonly #known = new Map<string, LineCounts>()

  constructor(brain: Brain, versions: Versions) {
    this.#brain = brain
    this.#versions = versions
    brain.onStop(() => this.#comparing[Symbol.asyncDispose]())
  }

  async read(runId: string, signal: AbortSignal): Promise<ChangesTurn> {
    const { runFileChanges, fileCheckpoints } = this.#brain.store
    const botId = this.botOf(runId)
    if (botId === undefined) return emptyTurn
    const restored = fileCheckpoints.restoredRunPaths(runId)
    const all = runFileChanges.summarize(runId).filter((change) => hasEffect(change) && changedPath.safeParse(change.path).success)
    // Restored files leave the list but are still counted: with 700 changes of which 50 are
    // restored, total is 650, 500 files are listed, truncated is true and restoredCount is 50.
    const changes = all.filter(({ path }) => !restored.has(path))
    const listed = changes.slice(0, MAX_FILES)
    // Taken from all changes, restored ones included, so that the displayed paths don't shift
    // while files are being put back.
    const root = rootOf(all)
    // The counts come back in the order of the listed changes, and the files below are matched to
    // them by index.
    const counts = await this.#count({ runId, botId }, listed, signal)
    const checkpoint = fileCheckpoints.capture(runId)
    return {
      ...(checkpoint && { checkpoint }), runId, botId, root,
      files: listed.map((change, index) => turnFile(change, root, counts[index])),
      total: changes.length, truncated: changes.length > listed.length,
      ...(restored.size > 0 && { restoredCount: restored.size }),
    }
  }

  /** What the run did to one of its files. */
  async diff(runId: string, path: string, signal: AbortSignal): Promise<ChangesDiff> {
    const found = this.#find(runId, path)
    const empty = { path, binary: false, tooLarge: false, unavailable: null, added: null, removed: null, hunks: [] }
    // A path that the run has no change for is answered as snapshot_missing too, not with an
    // error.
    if (!found || !isKept(found.change)) return { ...empty, unavailable: found?.change.kind === 'command' ? 'command' : 'snapshot_missing' }
    const files = this.#files(found.run, found.change)
    const { isBinary, added, removed, hunks } = await this.#comparing.call('compare', files, signal)
    if (isBinary) return { ...empty, binary: true, office: await officeOf(this.#brain).changes(path, files, signal) }
    // Missing hunks mean that the texts were too large to show line by line; the counts are given
    // even then.
    return { ...empty, added, removed, tooLarge: hunks === undefined, hunks: (hunks ?? []).map((hunk, index) => ({ ...hunk, index, lines: [...hunk.lines] })) }
  }

  /** Lines of a file as the run left it, from the first one on, which is 1. */
  async lines(runId: string, path: string, { from, count }: { from: number; count: number }, signal: AbortSignal): Promise<z.infer<typeof ChangesLinesSchema>> {
    const found = this.#find(runId, path)
    const file = found && this.#versions.file(found.run, found.change.afterRef)
    const read = file === undefined ? undefined : await this.#comparing.call('lines', { file, from: from - 1, count }, signal)
    // A file that the run deleted, or whose version wasn't kept, gives no lines and no total.
    return read ?? { lines: [], total: null }
  }

  /** A file before or after the run; nothing where there was none or it wasn't kept. */
  async content(runId: string, path: string, side: 'before' | 'after'): Promise<Buffer | undefined> {
    const found = this.#find(runId, path)
    const ref = side === 'before' ? found?.change.beforeRef : found?.change.afterRef
    return found && ref ? this.#versions.read(found.run, ref) : undefined
  }

  botOf(runId: string): string | undefined {
    // The changes name the Bot as well, which helps where the run's own record is gone.
    return this.#brain.store.runs.get(runId)?.botId ?? this.#brain.store.runFileChanges.botOf(runId)
  }

  #find(runId: string, path: string): { run: RunOfBot; change: FileChange } | undefined {
    const { runFileChanges } = this.#brain.store
    // Looked up without the filters of the list, so a file that was restored since can still be
    // opened.
    const change = runFileChanges.summarize(runId).find((each) => each.path === path)
    const botId = runFileChanges.botOf(runId)
    return change && botId !== undefined ? { run: { runId, botId }, change } : undefined
  }

  #files(run: RunOfBot, { beforeRef, afterRef }: FileChange) {
    return { before: this.#versions.file(run, beforeRef), after: this.#versions.file(run, afterRef) }
  }

  /** Nothing for versions that weren't kept. */
  async #count(run: RunOfBot, changes: readonly FileChange[], signal: AbortSignal): Promise<(LineCounts | undefined)[]> {
    // One key for each change, at the same index. An added file has a key such as null:ab12, and a
    // change whose versions weren't all kept has none, so it is never compared.
    const keys = changes.map((change) => (isKept(change) ? `${change.beforeRef}:${change.afterRef}` : undefined))
    const missing = changes.filter((_, index) => !this.#known.has(keys[index] ?? '') && keys[index] !== undefined)
    const files = missing.map((change) => this.#files(run, change))
    const counted = files.length > 0 ? await this.#comparing.call('count', files, signal) : []
    // The answers are in the order of the missing ones, whose refs make up the key again. A pair
    // without an answer isn't remembered and is asked for again next time.
    for (const [index, counts] of counted.entries()) if (counts) this.#known.set(`${missing[index]?.beforeRef}:${missing[index]?.afterRef}`, counts)
    // Picked out before the oldest are dropped, or trimming could take away counts that this
    // answer needs.
    const found = keys.map((key) => (key === undefined ? undefined : this.#known.get(key)))
    dropOldest(this.#known, MAX_KNOWN)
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
  // Sorting keeps the order of equals, so with 2, 5 and 5 changes the folder of the first 5 wins.
  const byRoot = [...Map.groupBy(changes, ({ root }) => root)].sort(([, a], [, b]) => b.length - a.length)
  // Null when there are no changes.
  return byRoot[0]?.[0] ?? null
}

function turnFile({ path, kind }: FileChange, root: string | null, counts: LineCounts | undefined): TurnFile {
  // Three cases: without counts there is no diff to open, a binary file has a diff but no numbers,
  // and text has both.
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
