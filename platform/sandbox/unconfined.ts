import { spawn } from 'node:child_process'
import { homedir, tmpdir } from 'node:os'

import type { ConfinedProcess } from './confinedProcess.ts'
import { commandEnvironment } from './environment.ts'
import { withOneOutput } from './output.ts'
import { familyMark, MARK_NAME, ProcessFamily } from './processFamily.ts'
import type { SandboxOptions } from './sandbox.types.ts'

/** Starts a command without a sandbox. Nothing of this process's own environment reaches it all the same. */
export function startUnconfined(command: string, options: Pick<SandboxOptions, 'cwd' | 'env' | 'hasInput' | 'onErrors'>): ConfinedProcess {
  const { cwd, env, hasInput } = options
  const mark = familyMark()
  const child = spawn('/bin/bash', ['-c', withOneOutput(command, options)], {
    // A group of its own, so that one signal reaches all who stay in it.
    cwd, detached: true, stdio: [hasInput ? 'pipe' : 'ignore', 'pipe', 'pipe'],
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
