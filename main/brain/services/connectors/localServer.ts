/*
 * Starts a server program on this computer, in the sandbox or outside it, and joins its input and
 * output to a `LineTransport` for a client to speak through. Its error text and the sites it was
 * refused are collected on the side. When the client gets nowhere, the caller asks `failure`,
 * which stops the process, waits for its end and has `reasonOf` name a reason. A start that fails
 * before there is a process throws a `StartFault` instead.
 */
import { mkdir } from 'node:fs/promises'
import { dirname, isAbsolute } from 'node:path'

import type { ConnectorStartFailure } from '#contract/connectors/diagnostics.ts'
import { ExecError } from '#platform/base/execError.ts'
import { shellWord } from '#platform/base/shellWord.ts'
import { LineTransport } from '#platform/mcp/lineTransport.ts'
import { existing } from '#platform/sandbox/places.ts'
import { type CommandEnd, type SandboxedCommand, spawn, spawnUnconfined } from '#platform/sandbox/sandbox.ts'

import { programName, type StdioServer, usesOwnNode } from './launching.ts'
import { StartFault } from './startFault.ts'

export interface LocalServerOptions {
  readonly server: StdioServer
  /** With the keys in it. */
  readonly env: Readonly<Record<string, string>>
  /** Where it may keep files; it is its home, too. */
  readonly folder: string
  /** What it may change besides, and what it may read. */
  readonly writable: readonly string[]
  readonly readable: readonly string[]
  /** Closed to it, but for what else is named here, even where its configuration wants to work in it. */
  readonly hidden: readonly string[]
  /** The sites that it may reach. */
  readonly sites: readonly string[]
  readonly runsOutside: boolean
  readonly path: string
  readonly signal: AbortSignal
  readonly onRefused: (target: string) => void
}

/** A server that runs on this computer. */
export interface LocalServer {
  readonly transport: LineTransport
  /** What can be said of a start that came to nothing. */
  readonly failure: (isTimeout: boolean) => Promise<ConnectorStartFailure>
}

const MAX_ERRORS = 8_000
/** Programs that fetch the server first, or start it in another way. */
const LAUNCHERS = /^(?:npx|npm|pnpm|yarn|bunx|bun|deno|node|uvx|uv|pipx|python3?|docker|podman|java|dotnet)$/

export async function startLocalServer(options: LocalServerOptions): Promise<LocalServer> {
  const { server, env, folder, writable, readable, hidden, sites, runsOutside, path, signal, onRefused } = options
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const command = (await usesOwnNode(server, path)) ? process.execPath : server.command
  // What the person's configuration names by its full path is meant to be read.
  const named = await existing([command, ...server.args].map((word) => word.replace(/^--?[\w-]+=/, '')).filter((word) => isAbsolute(word) && word !== '/'))
  const refused = new Set<string>()
  let errors = ''
  const common = {
    cwd: server.cwd ?? folder, env: { PATH: path, ...env }, hasInput: true, maxOutput: 0, signal,
    onOutput: (text: string) => transport.receive(text),
    // Keeps the end of the text: with 7,990 characters stored and 30 more arriving, the oldest 20
    // go. `reasonOf` needs the end, since it looks for an open password prompt there.
    onErrors: (text: string) => void (errors = (errors + text).slice(-MAX_ERRORS)),
  }
  // `exec` puts the server in the shell's place, so that the exit code and the end seen here are
  // the server's own.
  const line = `exec ${[command, ...server.args].map(shellWord).join(' ')}`
  // The process and the transport need each other: output goes into the one, writes go to the
  // other. Until the spawn has returned, a write fails as closed and a close does nothing.
  let started: SandboxedCommand | undefined
  const transport = new LineTransport({
    write: async (text) => {
      if (!started) throw new ExecError('closed')
      await started.write(text)
    },
    async close() {
      await started?.stop()
    },
  })
  try {
    // Outside the sandbox no folders or sites are passed on, so `refused` stays empty there.
    // Inside it, sites are allowed without their port: the `:8443` at the end of one is cut off.
    started = runsOutside ? await spawnUnconfined(line, { ...common, endsWithUs: true }) : await spawn(line, {
      ...common, hidden, temporary: folder, writable: [folder, ...writable, ...(server.cwd === undefined ? [] : [server.cwd])],
      readable: [...readable, ...named, ...(command === process.execPath ? [dirname(command)] : [])],
      network: {
        allow: sites.map((site) => site.replace(/:\d+$/, '')),
        onRefused(target) {
          refused.add(target)
          onRefused(target)
        },
      },
    })
  } catch (error) {
    // A stop asked for during the start goes on as an abort and isn't reported as a fault of the
    // server.
    signal.throwIfAborted()
    const isIsolated = error instanceof ExecError && error.code === 'isolation_unavailable'
    throw new StartFault(isIsolated ? 'sandbox_unavailable' : 'start_failed', {
      reason: 'sandbox_start_failed', outsideSandbox: runsOutside, timedOut: false, exitCode: null, signal: null, denials: [], stderrTail: '',
    }, { cause: error })
  }
  // An end that rejects becomes one without an exit code, so that the transport is still ended and
  // `failure` still gets its answer.
  const ended = started.ended.catch((): CommandEnd => ({ exitCode: null, stopped: false, output: '', omitted: 0, durationMs: 0 }))
  void ended.then(() => transport.end())
  return {
    transport,
    failure: async (isTimeout) => {
      // After a timeout the server may still be running, and waiting for its end without stopping
      // it first could take forever.
      await started?.stop().catch(() => {})
      const { exitCode, stopped } = await ended
      // By the shell's convention, 127 means that the command wasn't found and 126 that it
      // couldn't be run. For `/usr/local/bin/npx` and 127, the launcher is `npx`.
      const launcher = exitCode === 127 || exitCode === 126 ? programName(command) : ''
      return {
        reason: reasonOf({ isTimeout, exitCode, errors, hasRefused: refused.size > 0, stopped, runsOutside }),
        ...(LAUNCHERS.test(launcher) && { launcher }), ...(launcher && exitCode === 126 && { launcherIssue: 'not_executable' }),
        outsideSandbox: runsOutside, timedOut: isTimeout, exitCode, signal: null,
        denials: [...refused].slice(0, 50).map((target) => ({ kind: 'network', rule: 'site', target })),
        stderrTail: errors,
      }
    },
  }
}

interface Ending {
  readonly isTimeout: boolean
  readonly exitCode: number | null
  readonly errors: string
  readonly hasRefused: boolean
  readonly stopped: boolean
  readonly runsOutside: boolean
}

/**
 * The first match wins, so the order matters: a server that ran out of time with `Password: ` as
 * its last output gives `password_prompt`, not `timeout`.
 */
function reasonOf({ isTimeout, exitCode, errors, hasRefused, stopped, runsOutside }: Ending): ConnectorStartFailure['reason'] {
  if (exitCode === 127 || exitCode === 126) return 'command_not_found'
  if (/\b(?:password|passphrase)\b[^\n]*: *$/i.test(errors)) return 'password_prompt'
  if (/\b(?:not logged in|please (?:log|sign) ?in|login required|run .{1,60} login)\b/i.test(errors)) return 'login_required'
  if (/(?:unsupported|unknown|invalid) proxy|proxy scheme/i.test(errors)) return 'proxy_scheme'
  // Outside the sandbox the same error text can't be the sandbox's doing, so it falls through to
  // the reasons below.
  if (!runsOutside && (hasRefused || /permission denied|operation not permitted|read-only file system|\bE(?:ACCES|PERM|ROFS)\b/i.test(errors))) return 'sandbox_denied'
  if (isTimeout) return 'timeout'
  return stopped ? 'no_protocol' : 'exited'
}
