import { spawn } from 'node:child_process'
import { homedir, tmpdir } from 'node:os'

import type { ConfinedProcess } from './confinedProcess.ts'
import { commandEnvironment } from './environment.ts'
import { withOneOutput } from './output.ts'
import { familyMark, MARK_NAME, ProcessFamily } from './processFamily.ts'
import type { SandboxOptions } from './sandbox.types.ts'

/** Ends the whole group as soon as this process is gone. It is no job of the shell, as a command may wait for all of those. */
const GUARD = '( { read -r <&3; kill -KILL -- -$$; } </dev/null >/dev/null 2>&1 & ); exec 3<&-; '

export interface UnconfinedOptions extends Pick<SandboxOptions, 'cwd' | 'env' | 'hasInput' | 'onErrors'> {
  /** It ends also when this process is killed, for commands that nobody would look for later. */
  readonly endsWithUs?: boolean
}

/** Starts a command without a sandbox. Nothing of this process's own environment reaches it all the same. */
export function startUnconfined(command: string, options: UnconfinedOptions): ConfinedProcess {
  const { cwd, env, hasInput, endsWithUs = false } = options
  const mark = familyMark()
  const child = spawn('/bin/bash', ['-c', (endsWithUs ? GUARD : '') + withOneOutput(command, options)], {
    // A group of its own, so that one signal reaches all who stay in it.
    cwd, detached: true, stdio: [hasInput ? 'pipe' : 'ignore', 'pipe', 'pipe', ...(endsWithUs ? ['pipe' as const] : [])],
    env: { ...commandEnvironment(tmpdir(), env), HOME: homedir(), [MARK_NAME]: mark },
  })
  const family = new ProcessFamily(child.pid, mark)
  return {
    child,
    terminate: () => family.signal('SIGTERM'),
    kill: () => family.signal('SIGKILL'),
    ports: () => family.ports(),
    processes: () => family.ids(),
    startFailure: () => undefined,
    dispose: () => family.dispose(),
  }
}
