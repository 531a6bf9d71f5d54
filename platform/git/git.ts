import { ExecError } from '../base/execError.ts'
import { findRepository, type Repository } from './repository.ts'
import { type GitOutput, type GitProcessOptions, runGit } from './runGit.ts'
import { standIn } from './safeConfiguration.ts'

export type { GitOutput } from './runGit.ts'
export { findRepository, type Repository, repositoryPlaces } from './repository.ts'

/** `cwd` may be any folder: the repository around it is meant. */
export interface GitOptions extends Omit<GitProcessOptions, 'hasHooks'> {
  /** The repository's hooks run too. Whoever could write in the repository then decides what is started. */
  readonly hooks?: boolean
}

/** The person's own settings may send these through other programs, whose output nobody here could read. */
const PLAIN: Record<string, readonly string[]> = Object.fromEntries(
  ['diff', 'log', 'show', 'diff-tree', 'diff-index', 'diff-files'].map((name) => [name, ['--no-ext-diff', '--no-textconv', '--no-color']]),
)

/**
 * Runs Git in a folder in which Bots write. Only what the person's own global configuration names is started: filters,
 * credential helpers and the like of the repository itself have no effect. Submodules are left as they are, and changes of
 * the configuration get lost: for those there is `setConfiguration`.
 */
export async function git([name = '', ...args]: readonly string[], options: GitOptions): Promise<GitOutput> {
  const line = [name, ...(PLAIN[name] ?? []), ...args]
  const repository = await findRepository(options.cwd)
  if (!repository) return runGit(line, options)
  const common = await standIn(repository, options.hooks ?? false, options.signal)
  const env = { ...options.env, GIT_DIR: repository.gitFolder, GIT_COMMON_DIR: common.folder, GIT_WORK_TREE: repository.folder }
  const safe = { ...options, env, hasHooks: options.hooks ?? false }
  try {
    if (name === 'add' || name === 'rm') line.push(...(await exceptSubmodules(safe)))
    return await runGit(line, safe)
  } finally {
    await common.remove()
  }
}

/** These two commands have no option that keeps them from starting Git in every submodule, under its own configuration. */
async function exceptSubmodules(options: GitProcessOptions): Promise<string[]> {
  const { stdout } = await runGit(['ls-files', '--stage', '-z', '--full-name', ':/'], { ...options, input: '', maxBytes: 256 * 1024 * 1024 })
  return [...stdout.matchAll(/(?<![^\0])160000 [^\t]+\t([^\0]+)/g)].map(([, path]) => `:(top,exclude,literal)${path}`)
}

/** What Git prints, whole; it fails with Git's own words when Git does. */
export async function readGit(args: readonly string[], options: GitOptions): Promise<string> {
  const { exitCode, stdout, stderr, truncated } = await git(args, options)
  if (truncated) throw new ExecError('output_failed', 'response_too_large')
  if (exitCode !== 0) throw new ExecError('command_failed', undefined, { cause: new Error(stderr.trim()) })
  return stdout
}

/** Sets a value in the repository's own configuration, which starts nothing. */
export async function setConfiguration({ commonFolder }: Repository, key: string, value: string, signal: AbortSignal): Promise<void> {
  const { exitCode, stderr } = await runGit(['config', '--file', `${commonFolder}/config`, '--replace-all', key, value], { cwd: '/', signal })
  if (exitCode !== 0) throw new ExecError('command_failed', undefined, { cause: new Error(stderr.trim()) })
}
