import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { realpath } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Duplex } from 'node:stream'

import { ExecError } from '../base/execError.ts'
import { linuxPrograms } from './availability.ts'
import { cgroupFilter } from './cgroupFilter.ts'
import type { ConfinedProcess } from './confinedProcess.ts'
import { commandEnvironment, proxyEnvironment } from './environment.ts'
import { listeners, processTree } from './linuxProcesses.ts'
import { mountArguments } from './mounts.ts'
import { openNetworkProxy } from './networkProxy.ts'
import { withOneOutput } from './output.ts'
import type { NetworkRules, SandboxOptions } from './sandbox.types.ts'

/** Where the sandbox's way out listens inside of it; a port that no server of the person's likes. */
const PROXY_PORT = 61_080
/** Beside all that a command may be given to read. */
const PROXY_SOCKET = '/.sandbox/proxy.sock'
const SECCOMP = '/.sandbox/seccomp'

/**
 * Starts a command in namespaces of its own: it sees only the files, processes and network that it was given, and when
 * its first process has ended, the kernel ends all others, however they were started.
 */
export async function startOnLinux(command: string, options: SandboxOptions): Promise<ConfinedProcess> {
  const programs = await linuxPrograms()
  if ('reason' in programs) throw new ExecError('isolation_unavailable')
  const socketFile = join(tmpdir(), `vesk-${randomUUID()}.sock`)
  const proxy = options.network && (await openNetworkProxy(options.network, socketFile))
  try {
    const env = { ...commandEnvironment('/tmp', options.env), ...(proxy && proxyEnvironment(PROXY_PORT, programs.socat)) }
    const own = ['--ro-bind', programs.seccomp, SECCOMP, ...(proxy ? ['--bind', socketFile, PROXY_SOCKET] : [])]
    const mounts = await mountArguments(options, env.PATH ?? '', own)
    options.signal?.throwIfAborted()
    const localPorts = options.network ? loopbackPorts(options.network) : []
    const run = proxy ? ['/bin/sh', '-c', `${wayOut(programs.socat, localPorts)}exec "$0" "$@"`, SECCOMP] : [SECCOMP]
    const cwd = await realpath(options.cwd)
    const child = spawn(
      programs.bubblewrap,
      // On the command's own first line, so that the numbers in its messages are right.
      [...mounts, ...namespaces, '--chdir', cwd, '--json-status-fd', '3', '--add-seccomp-fd', '4', '--', ...run, '/bin/bash', '-c', withOneOutput(command, options)],
      { env, stdio: [options.hasInput ? 'pipe' : 'ignore', 'pipe', 'pipe', 'pipe', 'pipe'] },
    )
    const filter = child.stdio[4]
    if (filter && 'end' in filter) filter.on('error', () => {}).end(cgroupFilter())
    let status = ''
    let complaint = ''
    child.stdio[3]?.on('data', (piece: Buffer) => (status += piece.toString()))
    child.stderr?.on('data', (piece: Buffer) => (complaint = (complaint + piece.toString()).slice(-2_000)))
    const inside = (): number => Number(/"child-pid": (\d+)/.exec(status)?.[1] ?? Number.NaN)
    return {
      child,
      async terminate() {
        for (const pid of await processTree(child.pid)) signalProcess(pid, 'SIGTERM')
      },
      async kill() {
        child.kill('SIGKILL')
      },
      async ports() {
        const found = await listeners(inside())
        for (const [port] of [[PROXY_PORT], ...localPorts]) found.delete(port)
        return [...found.keys()].sort((a, b) => a - b).map((port) => ({ port, isExposed: false }))
      },
      processes: async () => [],
      async connect(port) {
        const address = (await listeners(inside())).get(port)
        if (!address) throw new ExecError('closed', 'connection_failed')
        return enter(inside(), [programs.socat, '-', `TCP:${address}:${port}`])
      },
      startFailure: () => (Number.isNaN(inside()) || /^bwrap: /m.test(complaint) ? complaint.trim() : undefined),
      dispose: () => proxy?.close(),
    }
  } catch (error) {
    proxy?.close()
    throw error
  }
}

const namespaces = [
  '--unshare-user', '--unshare-pid', '--unshare-net', '--unshare-ipc', '--unshare-uts', '--unshare-cgroup-try', '--die-with-parent', '--new-session',
  // The helper makes a further namespace for the command, for which an administrator needs this one right.
  '--cap-drop', 'ALL', ...(process.getuid?.() === 0 ? ['--cap-add', 'CAP_SETFCAP'] : []),
]

/** The person's own servers that the command may reach; it looks for them on its own computer, which is the sandbox. */
function loopbackPorts({ local = [] }: NetworkRules): [port: number, host: string][] {
  const found = local.flatMap((target): [number, string][] => {
    const [, host, port] = /^(localhost|127\.0\.0\.1):(\d{1,5})$/.exec(target) ?? []
    return host ? [[Number(port), host]] : []
  })
  // Each port once, under whichever name.
  return [...new Map(found)]
}

/** Connects ports inside to the proxy outside, and waits until they listen, as the command may connect at once. */
function wayOut(socat: string, localPorts: readonly [port: number, host: string][]): string {
  const relay = (port: number, target: string): string => `
${socat} TCP-LISTEN:${port},bind=127.0.0.1,fork,reuseaddr ${target} </dev/null >/dev/null 2>&1 &
until grep -q ':${port.toString(16).toUpperCase().padStart(4, '0')} 00000000:0000 0A' /proc/net/tcp; do kill -0 $! || exit 126; sleep 0.005; done
`
  const locals = localPorts.map(([port, host]) => relay(port, `PROXY:127.0.0.1:${host}:${port},proxyport=${PROXY_PORT}`))
  return [relay(PROXY_PORT, `UNIX-CONNECT:${PROXY_SOCKET}`), ...locals].join('')
}

/** Runs a program in the network of a sandbox, but with this process's files, and gives its input and output. */
function enter(pid: number, program: readonly string[]): Duplex {
  const args = ['--target', String(pid), '--user', '--net', '--preserve-credentials', ...program]
  const child = spawn('nsenter', args, { stdio: ['pipe', 'pipe', 'ignore'] })
  const stream = Duplex.from({ readable: child.stdout, writable: child.stdin })
  child.on('error', (error) => stream.destroy(error))
  stream.on('close', () => child.kill())
  return stream
}

function signalProcess(pid: number, signal: NodeJS.Signals): void {
  try {
    process.kill(pid, signal)
  } catch {
    // It has ended meanwhile.
  }
}
