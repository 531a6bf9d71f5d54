import { readFileSync } from 'node:fs'

/** The memory that a process holds, on Linux. */
export function residentBytes(pid: number | null | undefined): number {
  const [, kilobytes] = /^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8')) ?? []
  return Number(kilobytes) * 1024
}
