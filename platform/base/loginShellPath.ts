import { spawn, type ChildProcess } from 'node:child_process'
import type { Readable } from 'node:stream'

import { untilAborted } from './wait.ts'

/** A busy machine or a lock may hold a sign-in up, but hardly ever for so long. */
const PATIENCE_MS = 60_000
const GRACE_MS = 5_000
const MAX_LENGTH = 64 * 1024
/** What follows it was written by something that the shell left running. */
const END = '__VESKBOT_PATH_END__'

/**
 * PATH as a login shell builds it. Whoever stops waiting leaves the shell to itself, and so does the end of this process:
 * start-up files that are cut off in the middle may leave locks behind, and every later sign-in would wait for those.
 */
export async function loginShellPath(shell: string, env: NodeJS.ProcessEnv, signal: AbortSignal, patienceMs = PATIENCE_MS): Promise<string> {
  signal.throwIfAborted()
  const { promise, resolve, reject } = Promise.withResolvers<string>()
  const child = spawn(shell, ['-lic', `printf '%s${END}' "$PATH" >&3`], {
    env: signInEnvironment(env),
    // What the start-up files print goes nowhere: nobody has to read it, and it breaks no pipe.
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    // Leader of a group of its own, so that everything it starts can be ended with it.
    detached: true,
  })
  const patience = setTimeout(() => {
    endGroup(child)
    reject(new Error('The shell takes too long'))
  }, patienceMs).unref()
  const output = child.stdio[3] as Readable
  let text = ''
  let hasExited = false
  // Its end and that of the output are two things: what it left running may hold the output open.
  const finish = (): void => {
    const end = text.indexOf(END)
    if (end !== -1 && hasExited) resolve(text.slice(0, end))
    else if (text.length > MAX_LENGTH) reject(new Error('Too long a path'))
    else return
    output.destroy()
  }
  output.setEncoding('utf8').on('error', reject).on('data', (piece: string) => {
    text += piece
    finish()
  })
  child.once('error', reject)
  child.once('exit', (code) => {
    clearTimeout(patience)
    hasExited = true
    if (code === 0) finish()
    else reject(new Error('The shell failed'))
  })
  child.once('close', () => reject(new Error('The shell told nothing')))
  child.unref()
  return untilAborted(promise, signal)
}

/**
 * What a shell has at a sign-in. The rest is that of whatever started the application, such as an editor or a package
 * manager with folders of its own at the head of the path.
 */
const signInEnvironment = (env: NodeJS.ProcessEnv): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(Object.entries(env).filter(([name]) => /^(?:HOME|USER|LOGNAME|SHELL|LANG|LANGUAGE|LC_\w+|TZ|TMPDIR|XDG_\w+)$/.test(name))),
  PATH: '/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin',
})

/**
 * As a terminal that is closed: what the start-up files run can still clean up. Only a shell that takes no notice is
 * killed with all of its group.
 */
function endGroup(shell: ChildProcess): void {
  signalGroup(shell, 'SIGHUP')
  const timer = setTimeout(() => signalGroup(shell, 'SIGKILL'), GRACE_MS).unref()
  shell.once('exit', () => clearTimeout(timer))
}

function signalGroup({ pid }: ChildProcess, signal: NodeJS.Signals): void {
  if (pid === undefined) return
  try {
    process.kill(-pid, signal)
  } catch {
    // Nothing of it is left.
  }
}
