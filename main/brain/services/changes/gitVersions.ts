import { lstat, readlink } from 'node:fs/promises'
import { join } from 'node:path'

import type * as z from 'zod'

import type { ChangesDiff, ChangesLinesSchema } from '#contract/changes/diff.ts'
import type { openComparing } from '#platform/files/compare.ts'
import { readVersion } from '#platform/files/changeFile.ts'
import { isInside } from '#platform/base/isInside.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { git, readGit } from '#platform/git/git.ts'

import type { Brain } from '../../brain.ts'
import { services as officeOf } from '../office/index.ts'
import { countsIn } from './changedFiles.ts'
import { gitIn, type RepositoryCheckout } from './checkout.ts'
import { refuse } from './refuse.ts'

/** One file on one side; nothing where there is none. */
export interface Version {
  /** Nothing of a file that is too large to be read. */
  readonly bytes: Buffer | undefined
  readonly size: number
}

export interface FilePair {
  readonly path: string
  /** Else what isn't committed. */
  readonly commit: string | undefined
}

const MAX_READ = 20 * 1024 * 1024

/** What Git and the folder hold of a file. */
export class GitVersions {
  readonly #brain: Brain
  readonly #comparing: ReturnType<typeof openComparing>

  constructor(brain: Brain, comparing: ReturnType<typeof openComparing>) {
    this.#brain = brain
    this.#comparing = comparing
  }

  async diff(checkout: RepositoryCheckout, pair: FilePair, signal: AbortSignal): Promise<ChangesDiff> {
    const { path, commit } = pair
    const [before, after] = await Promise.all([this.read(checkout, pair, 'before', signal), this.read(checkout, pair, 'after', signal)])
    const empty = { path, binary: false, tooLarge: false, unavailable: null, added: null, removed: null, hunks: [] }
    if ((before && !before.bytes) || (after && !after.bytes)) {
      const sides = commit === undefined ? ['HEAD'] : [`${commit}^`, commit]
      const { stdout } = await git(['diff', '--numstat', '-z', '--no-renames', '--relative', ...sides, '--', `:(literal)${path}`], gitIn(checkout, signal))
      return { ...empty, tooLarge: true, ...countsIn(stdout).get(path) }
    }
    const contents = { before: before?.bytes, after: after?.bytes }
    const { isBinary, added, removed, hunks } = await this.#comparing.call('compare', contents, signal)
    if (isBinary) return { ...empty, binary: true, office: await officeOf(this.#brain).changes(path, contents, signal) }
    return { ...empty, added, removed, tooLarge: hunks === undefined, hunks: (hunks ?? []).map((hunk, index) => ({ ...hunk, index, lines: [...hunk.lines] })) }
  }

  async lines(checkout: RepositoryCheckout, pair: FilePair, { from, count }: { from: number; count: number }, signal: AbortSignal): Promise<z.infer<typeof ChangesLinesSchema>> {
    const file = (await this.read(checkout, pair, 'after', signal))?.bytes
    const read = file && (await this.#comparing.call('lines', { file, from: from - 1, count }, signal))
    return read ?? { lines: [], total: null }
  }

  async read(checkout: RepositoryCheckout, { path, commit }: FilePair, side: 'before' | 'after', signal: AbortSignal): Promise<Version | undefined> {
    if (commit !== undefined) return blob(checkout, `${commit}${side === 'before' ? '^' : ''}:./${path}`, signal)
    // As it would lie in the folder, where line ends may be others.
    return side === 'before' ? blob(checkout, `HEAD:./${path}`, signal, ['--filters']) : workingFile(pathIn(checkout.root.path, path))
  }
}

async function blob(checkout: RepositoryCheckout, name: string, signal: AbortSignal, form = ['blob']): Promise<Version | undefined> {
  const options = gitIn(checkout, signal)
  const { exitCode, bytes, stderr, truncated } = await git(['cat-file', ...form, name], { ...options, maxBytes: MAX_READ })
  if (truncated) return { bytes: undefined, size: Number(await readGit(['cat-file', '-s', name], options)) }
  if (exitCode === 0) return { bytes, size: bytes.length }
  if (IS_MISSING.test(stderr)) return undefined
  throw new Error(stderr.trim())
}

/** Also before the first commit, which compares with nothing. */
const IS_MISSING = /does not exist|exists on disk, but not in|(?:invalid|not a valid) object name/i

/** A file as it lies in a folder; of a link, the path that it leads to and never what lies there. */
export async function workingFile(file: string): Promise<Version | undefined> {
  const stats = await unlessMissing(lstat(file).catch(withoutFolder))
  if (!stats || stats.isDirectory()) return undefined
  if (stats.isSymbolicLink()) {
    const bytes = Buffer.from(await readlink(file))
    return { bytes, size: bytes.length }
  }
  if (stats.size > MAX_READ) return { bytes: undefined, size: stats.size }
  const version = await readVersion(file)
  return version && { bytes: version.bytes, size: stats.size }
}

/** Where a file of the folder lies; what Git keeps for itself is none. */
export function pathIn(folder: string, path: string): string {
  const file = join(folder, path)
  if (file === folder || !isInside(folder, file) || path.split(/[/\\]/).some((part) => part.toLowerCase() === '.git')) refuse('changes_stale')
  return file
}

/** A folder on the way may have become a file. */
function withoutFolder(error: unknown): undefined {
  if (error instanceof Error && 'code' in error && error.code === 'ENOTDIR') return undefined
  throw error
}
