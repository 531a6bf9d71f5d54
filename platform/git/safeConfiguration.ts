import { mkdtemp, rm, stat, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { unlessMissing } from '../base/systemError.ts'
import type { Repository } from './repository.ts'
import { runGit } from './runGit.ts'

/** What a repository may say about itself. No other key of its configuration counts, as some name programs that Git starts. */
const HARMLESS = new RegExp(
  `^(?:${[
    'core\\.(?:repositoryformatversion|bare|filemode|symlinks|ignorecase|precomposeunicode|logallrefupdates|autocrlf|eol|safecrlf)',
    'core\\.(?:sparsecheckout|sparsecheckoutcone|longpaths|protecthfs|protectntfs|trustctime|checkstat|commentchar)',
    // Git must know all of these to read the repository, but this one would bring in a further configuration.
    'extensions\\.(?!worktreeconfig$).+',
    'remote\\..+\\.(?:url|pushurl|fetch|push|tagopt|prune|promisor|partialclonefilter)',
    'branch\\..+\\.(?:remote|merge|rebase|pushremote|description)',
    '(?:user|author|committer)\\.(?:name|email)',
    'pull\\.(?:rebase|ff)', 'push\\.(?:default|autosetupremote|followtags)', 'merge\\.(?:conflictstyle|ff|renames)', 'diff\\.(?:algorithm|renames)',
    'i18n\\..+', 'submodule\\..+\\.(?:url|active|branch)', 'lfs\\.(?:url|repositoryformatversion|fetchinclude|fetchexclude)',
  ].join('|')})$`,
  's',
)

/** What work trees share, but for the configuration and the hooks. */
const SHARED = ['objects', 'refs', 'packed-refs', 'reftable', 'logs', 'info', 'shallow', 'worktrees', 'modules', 'rr-cache']

/**
 * A stand-in for the shared part of a repository: everything in it is the repository's own but its configuration, of which
 * it holds a copy of the harmless part. Nobody can change that between a look at it and its use.
 */
export async function standIn(
  { commonFolder, gitFolder }: Repository,
  withHooks: boolean,
  signal: AbortSignal,
): Promise<{ folder: string; remove(): Promise<void> }> {
  const configuration = await harmlessConfiguration(commonFolder, gitFolder, signal)
  const folder = await mkdtemp(join(tmpdir(), 'vesk-git-'))
  const remove = (): Promise<void> => rm(folder, { recursive: true, force: true })
  try {
    const shared = withHooks ? [...SHARED, 'hooks'] : SHARED
    await Promise.all([
      writeFile(join(folder, 'config'), configuration),
      ...shared.map((name) => symlink(join(commonFolder, name), join(folder, name))),
    ])
    return { folder, remove }
  } catch (error) {
    await remove()
    throw error
  }
}

const known = new Map<string, { readonly state: string; readonly text: string }>()
const MAX_KNOWN = 200

async function harmlessConfiguration(commonFolder: string, gitFolder: string, signal: AbortSignal): Promise<string> {
  const files = [join(commonFolder, 'config'), join(gitFolder, 'config.worktree')]
  const states = await Promise.all(files.map((file) => unlessMissing(stat(file, { bigint: true }))))
  const state = states.map((file) => `${file?.ino}:${file?.size}:${file?.mtimeNs}:${file?.ctimeNs}`).join()
  const before = known.get(gitFolder)
  if (before?.state === state) return before.text
  const texts = await Promise.all(files.map(async (file, index) => (states[index] ? harmlessPart(file, signal) : '')))
  const text = texts.join('')
  if (known.size >= MAX_KNOWN) known.clear()
  known.set(gitFolder, { state, text })
  return text
}

/** Git reads the file but nothing that it refers to. */
async function harmlessPart(file: string, signal: AbortSignal): Promise<string> {
  const { stdout } = await runGit(['config', '--file', file, '--no-includes', '--null', '--list'], { cwd: '/', signal })
  return stdout.split('\0').map((entry) => {
    const [key = ''] = entry.split('\n', 1)
    if (!HARMLESS.test(key)) return ''
    const [section, ...rest] = key.split('.')
    const name = rest.pop()
    const subsection = rest.length > 0 ? ` ${quoted(rest.join('.'))}` : ''
    // A key alone means true.
    const value = entry.length > key.length ? ` = ${quoted(entry.slice(key.length + 1))}` : ''
    return `[${section}${subsection}]\n\t${name}${value}\n`
  }).join('')
}

const quoted = (text: string): string => `"${text.replaceAll(/["\\]/g, String.raw`\$&`).replaceAll('\n', String.raw`\n`)}"`
