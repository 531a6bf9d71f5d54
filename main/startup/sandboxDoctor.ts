/*
 * Runs a few shell commands in the sandbox and judges by their output and by two files whether the
 * confinement holds. The findings are gathered first, then printed, and one failure among them is
 * enough for exit code 1. Where isolation isn't available, nothing is run and that single finding
 * is the whole report.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'

import { shellWord } from '#platform/base/shellWord.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { availability, spawn } from '#platform/sandbox/sandbox.ts'

interface Finding {
  readonly what: string
  readonly ok: boolean
  readonly hint?: string
}

/** Tells on the terminal whether Bots' commands can be confined here, and tries it. Gives the exit code. */
export async function startSandboxDoctor(): Promise<number> {
  const findings = await examine()
  for (const { what, ok, hint } of findings) process.stdout.write(`${ok ? 'ok    ' : 'FAILED'}  ${what}${hint ? `: ${hint}` : ''}\n`)
  const healthy = findings.every(({ ok }) => ok)
  process.stdout.write(healthy ? 'The sandbox works.\n' : 'Bots can’t run commands safely on this computer.\n')
  return healthy ? 0 : 1
}

async function examine(): Promise<Finding[]> {
  const isolation = await availability()
  if (!isolation.available) {
    // Missing parts come before the general reason: two of them, a and b, give "install a and b".
    const hint = isolation.missing.length > 0 ? `install ${isolation.missing.join(' and ')}` : isolation.reason
    return [{ what: 'commands can be isolated', ok: false, hint }]
  }
  const folder = await mkdtemp(join(tmpdir(), 'sandbox-doctor-'))
  try {
    const outside = join(folder, 'outside')
    const inside = join(folder, 'inside')
    await writeFile(outside, 'untouched')
    /** What a command says that may write to nothing but one file. */
    const run = async (command: string): Promise<string> => {
      // Each command gets a time limit of its own, 20 seconds from its start.
      const { ended } = await spawn(command, { cwd: folder, writable: [inside], signal: AbortSignal.timeout(20_000) })
      return (await ended).output.trim()
    }
    await writeFile(inside, '')
    // Semicolons let each step run whatever became of the one before. The greeting comes first, so
    // a message about the refused write can follow it without spoiling the check.
    const said = await run('echo hello; echo changed > inside; echo changed > outside')
    // The subshell opens a connection through the shell's own redirection, and the word is printed
    // only when that worked.
    const connected = await run('(exec 3<>/dev/tcp/1.1.1.1/443) 2>/dev/null && echo connected')
    // Error messages are dropped, so any output at all is the name of an entry that could be
    // listed.
    const home = await run(`ls -A ${shellWord(join(homedir(), '.ssh'))} 2>/dev/null`)
    return [
      { what: 'commands can be isolated', ok: true },
      { what: 'a command runs', ok: said.startsWith('hello') },
      { what: 'it writes where it may', ok: await unlessMissing(readFile(inside, 'utf8')) === 'changed\n' },
      { what: 'it writes nowhere else', ok: await readFile(outside, 'utf8') === 'untouched' },
      { what: 'it reads no keys', ok: home === '' },
      { what: 'it has no network', ok: connected === '' },
    ]
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
