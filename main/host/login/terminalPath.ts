import type { Logger } from '../../log/logger.ts'
import { readCachedLoginShellPath, readLoginShellPath, writeCachedLoginShellPath } from './loginShellPath.ts'

/** Where the person's shell finds programs. Asking it takes time, so a start goes by what it said last time. */
export class TerminalPath {
  readonly #dataDir: string
  readonly #env: NodeJS.ProcessEnv
  readonly #logger: Logger
  #folders: readonly string[]
  #asked = false
  readonly #disposed = new AbortController()

  constructor(dataDir: string, env: NodeJS.ProcessEnv, logger: Logger) {
    this.#dataDir = dataDir
    this.#env = env
    this.#logger = logger
    this.#folders = readCachedLoginShellPath(dataDir, process.platform)
  }

  get folders(): readonly string[] {
    return this.#folders
  }

  /** Asks the shell, once; `changed` hears of folders that are new to us. */
  async refresh(changed: (folders: readonly string[]) => void): Promise<void> {
    if (this.#asked) return
    this.#asked = true
    const start = performance.now()
    const folders = await readLoginShellPath(process.platform, this.#env, this.#disposed.signal)
    if (this.#disposed.signal.aborted) return
    this.#logger.info({
      module: 'environment',
      event: folders ? 'login_shell_path_read' : 'login_shell_path_unavailable',
      entries: folders?.length ?? 0,
      durationMs: Math.round(performance.now() - start),
    })
    if (!folders || folders.join(':') === this.#folders.join(':')) return
    this.#folders = folders
    changed(folders)
    // Without the file, the next start only learns of them later.
    await writeCachedLoginShellPath(this.#dataDir, folders).catch(() => {})
  }

  dispose(): void {
    this.#disposed.abort()
  }
}
