import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { uptime } from 'node:os'
import { promisify } from 'node:util'

/** Fails where the system won't say. */
export function processAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    if (errorCode(error) === 'ESRCH') return false
    throw error
  }
}

/**
 * Whether the process that was recorded under this id at that time still runs. The id alone proves nothing after a
 * restart of the machine or the container, where the same ids are soon given out again.
 */
export async function recordedProcessAlive(pid: number, recordedAt: Date): Promise<boolean> {
  if (!processAlive(pid)) return false
  const age = await processAgeSeconds(pid).catch(() => undefined)
  return age === undefined || age + TOLERANCE_SECONDS >= (Date.now() - recordedAt.getTime()) / 1000
}

export function errorCode(error: unknown): string | undefined {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : undefined
}

const TOLERANCE_SECONDS = 2
const CLOCK_TICKS = 100

async function processAgeSeconds(pid: number): Promise<number> {
  if (process.platform === 'linux') {
    // The name, in brackets, may itself hold blanks and brackets; the start time is the 20th field after it.
    const stat = await readFile(`/proc/${pid}/stat`, 'utf8')
    const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
    return uptime() - Number(fields[19]) / CLOCK_TICKS
  }
  const { stdout } = await promisify(execFile)('ps', ['-o', 'etime=', '-p', String(pid)])
  const [seconds = NaN, minutes = NaN, hours = 0, days = 0] = stdout.trim().split(/[-:]/).reverse().map(Number)
  return ((days * 24 + hours) * 60 + minutes) * 60 + seconds
}
