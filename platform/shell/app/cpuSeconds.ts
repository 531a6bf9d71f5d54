import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'

/** Linux reports processor time in these, whatever the kernel counts in. */
const TICKS_PER_SECOND = 100

/** Cumulative processor time of a process, or undefined when there is none of that id. */
export async function cpuSeconds(pid: number): Promise<number | undefined> {
  try {
    if (process.platform === 'linux') return fromStat(await readFile(`/proc/${pid}/stat`, 'utf8'))
    if (process.platform === 'win32') return Number(await run('powershell', '-NoProfile', '-Command', `(Get-Process -Id ${pid}).CPU`)) || undefined
    return fromClock(await run('ps', '-o', 'cputime=', '-p', String(pid)))
  } catch {
    return undefined
  }
}

async function run(command: string, ...args: string[]): Promise<string> {
  const { stdout } = await promisify(execFile)(command, args, { timeout: 3_000, windowsHide: true })
  return stdout.trim()
}

/** The second field is the program's name in brackets and may hold blanks, so counting starts behind it. */
export function fromStat(line: string): number {
  const fields = line.slice(line.lastIndexOf(')') + 2).split(' ')
  return (Number(fields[11]) + Number(fields[12])) / TICKS_PER_SECOND
}

/** "[days-][hours:]minutes:seconds", as `ps` writes it. */
export function fromClock(text: string): number {
  const [days, clock] = text.includes('-') ? text.split('-') : ['0', text]
  return (clock ?? '').split(':').reduce((total, part) => total * 60 + Number(part), 0) + Number(days) * 86_400
}
