/*
 * Reports whether Obsidian and Notion are installed and which folders Obsidian's lists name as
 * vaults. One deadline covers the file access, and a step that fails or runs late gives undefined,
 * which counts as absent. Paths from the lists are merged, cut to a limit and then checked to be
 * folders.
 */
import { readFile, stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'

import { MAX_PATH_LENGTH } from '#contract/common/path.ts'
import { untilAborted } from '#platform/base/wait.ts'

import { applications, type Computer, MAX_LIST_BYTES, pathOf, vaultEntries, vaultLists, vaultName } from './places.ts'

const TIMEOUT_MS = 15_000
const MAX_CANDIDATES = 200
const MAX_VAULTS = 50

export interface KnowledgeApps {
  readonly obsidian: { readonly installed: boolean; readonly vaults: { name: string; path: string }[] }
  readonly notion: { readonly installed: boolean }
}

/** Looks for note apps and their folders. What can't be read, or takes too long, isn't there. */
export async function detectKnowledge(computer: Computer): Promise<KnowledgeApps> {
  const deadline = AbortSignal.timeout(TIMEOUT_MS)
  const inTime = <T>(work: Promise<T>): Promise<T | undefined> => untilAborted(work, deadline).catch(() => undefined)
  const exists = async (paths: readonly string[]): Promise<boolean> =>
    (await Promise.all(paths.map((path) => inTime(stat(path))))).some(Boolean)

  const vaults = async (): Promise<{ name: string; path: string }[]> => {
    const listed = await Promise.all(vaultLists(computer).map((list) => inTime(listedPaths(list))))
    // The Set drops a vault that two lists name and keeps the order. The cut comes before the
    // checks, so long lists cost at most 200 of them.
    const candidates = [...new Set(listed.flatMap((paths) => paths ?? []))].slice(0, MAX_CANDIDATES)
    const folders = await Promise.all(candidates.map(async (path) => (await inTime(stat(path)))?.isDirectory()))
    // folders has the order of candidates, so the index pairs a path with its check.
    return candidates.filter((_, index) => folders[index]).slice(0, MAX_VAULTS).map((path) => ({ name: vaultName(path), path }))
  }
  const { obsidian, notion } = applications(computer)
  const [found, hasObsidian, hasNotion] = await Promise.all([vaults(), exists(obsidian), exists(notion)])
  return { obsidian: { installed: hasObsidian, vaults: found }, notion: { installed: hasNotion } }
}

async function listedPaths(list: string): Promise<string[]> {
  const status = await stat(list)
  // The size is checked first, so that a huge file isn't read into memory.
  if (!status.isFile() || status.size > MAX_LIST_BYTES) return []
  const entries = vaultEntries(await readFile(list, 'utf8')) ?? []
  return entries.map(pathOf).filter((path) => typeof path === 'string').filter((path) => isAbsolute(path) && path.length <= MAX_PATH_LENGTH)
}
