import { execFile } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { promisify } from 'node:util'

/** Whether this process of ours runs. An id that another user has by now was given out again. */
export function processAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
  } catch {
    return false
  }
  // In a container often nobody collects the orphans, and a dead one keeps its id.
  return process.platform !== 'linux' || !['Z', 'X', undefined].includes(statusFields(pid)[STATE])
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

const TOLERANCE_SECONDS = 2
const CLOCK_TICKS = 100
const STATE = 0
const START_TIME = 19

/** What Linux says about a process, from its state on; nothing when it is gone. */
function statusFields(pid: number): (string | undefined)[] {
  try {
    const status = readFileSync(`/proc/${pid}/stat`, 'utf8')
    // The name before it, in brackets, may itself hold blanks and brackets.
    return status.slice(status.lastIndexOf(')') + 2).split(' ')
  } catch {
    return []
  }
}

async function processAgeSeconds(pid: number): Promise<number> {
  if (process.platform === 'linux') return uptime() - Number(statusFields(pid)[START_TIME]) / CLOCK_TICKS
  const { stdout } = await promisify(execFile)('ps', ['-o', 'etime=', '-p', String(pid)])
  const [seconds = NaN, minutes = NaN, hours = 0, days = 0] = stdout.trim().split(/[-:]/).reverse().map(Number)
  return ((days * 24 + hours) * 60 + minutes) * 60 + seconds
}
