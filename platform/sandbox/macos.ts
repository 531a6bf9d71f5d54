import { spawn } from 'node:child_process'
import { mkdtemp, realpath, rm } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'

import type { ConfinedProcess } from './confinedProcess.ts'
import { commandEnvironment, proxyEnvironment } from './environment.ts'
import { familyMark, MARK_NAME, ProcessFamily } from './processFamily.ts'
import { openNetworkProxy } from './networkProxy.ts'
import { withOneOutput } from './output.ts'
import { closedPlaces, existing, programPlaces, protectedPlaces, writablePlaces } from './places.ts'
import type { SandboxOptions } from './sandbox.types.ts'

/** Starts a command under the system's own sandbox, whose rules are the same for everything that the command starts. */
export async function startOnMac(command: string, options: SandboxOptions): Promise<ConfinedProcess> {
  const { wrapCommandWithSandboxMacOS } = await import('@anthropic-ai/sandbox-runtime/dist/sandbox/macos-sandbox-utils.js')
  const proxy = options.network && (await openNetworkProxy(options.network))
  const temporary = await realpath(options.temporary ?? (await mkdtemp(join(tmpdir(), 'vesk-command-'))))
  const close = (): void => {
    proxy?.close()
    if (options.temporary === undefined) void rm(temporary, { recursive: true, force: true })
  }
  try {
    const mark = familyMark()
    const given = commandEnvironment(temporary, { COMMAND_TMPDIR: temporary, ...options.env, [MARK_NAME]: mark })
    const env = { ...given, ...(proxy?.port && proxyEnvironment(proxy.port)) }
    const [writable, readable, closed, programs, kept] = await Promise.all([
      existing([...options.writable, temporary]).then(writablePlaces),
      existing([...(options.readable ?? []), ...options.writable, options.cwd]),
      existing([...closedPlaces(), ...(options.hidden ?? [])]),
      existing(programPlaces(env.PATH ?? '')),
      existing([...protectedPlaces(), ...(options.readable ?? [])]),
    ])
    const line = wrapCommandWithSandboxMacOS({
      // The library sets a folder of its own for temporary files, which isn't open here.
      command: withOneOutput(`export TMPDIR="$COMMAND_TMPDIR"; ${command}`, options),
      needsNetworkRestriction: true,
      httpProxyPort: proxy?.port,
      // Whoever may listen here also reaches what else listens on this computer, so it takes the person's word.
      allowLocalBinding: (options.network?.local ?? []).length > 0,
      readConfig: {
        denyOnly: ['/Users', '/Volumes', '/private/tmp', '/private/var/folders', homedir(), ...closed],
        allowWithinDeny: [...programs, ...readable, ...writable],
      },
      writeConfig: { allowOnly: writable, denyWithinAllow: kept },
      allowUnixSockets: [...(options.sockets ?? [])],
      allowMachLookup: [...(options.systemServices ?? [])],
      binShell: 'bash',
    })
    options.signal?.throwIfAborted()
    // A group of its own, so that one signal reaches all who stay in it.
    const stdio = [options.hasInput ? 'pipe' : 'ignore', 'pipe', 'pipe'] as const
    const child = spawn('/bin/sh', ['-c', `exec ${line}`], { env, cwd: options.cwd, detached: true, stdio: [...stdio] })
    const family = new ProcessFamily(child.pid, mark)
    return {
      child,
      terminate: () => family.signal('SIGTERM'),
      kill: () => family.signal('SIGKILL'),
      ports: () => family.ports(),
      processes: () => family.ids(),
      startFailure: () => undefined,
      dispose() {
        family.dispose()
        close()
      },
    }
  } catch (error) {
    close()
    throw error
  }
}
