import { appendFileSync, mkdirSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'

import type { Redactor } from './redactor.ts'

/** An event as numbers, ids and reason codes under "module" and "event", or such an object as text, or a sentence. */
export type LogEntry = string | Readonly<Record<string, unknown>>

export interface Logger {
  info(entry: LogEntry): void
  warn(entry: LogEntry): void
  error(entry: LogEntry): void
}

export interface LoggerOptions {
  dir: string
  redactor: Redactor
  /** Warnings and errors also go to the console. */
  dev?: boolean
}

const KEPT_DAYS = 14
const DAILY_FILE = /^\d{4}-\d{2}-\d{2}\.log$/

/** Appends JSON lines to one file a UTC day. Each line is on its way to the disk when the call returns, whatever happens next. */
export function createLogger({ dir, redactor, dev = false }: LoggerOptions): Logger {
  mkdirSync(dir, { recursive: true, mode: 0o700 })
  let day = ''
  const write = (level: string, entry: LogEntry): void => {
    const time = new Date().toISOString()
    const line = formatLine(time, level, entry, redactor)
    if (dev && level !== 'info') process.stderr.write(line)
    const today = time.slice(0, 10)
    try {
      appendFileSync(join(dir, `${today}.log`), line, { mode: 0o600 })
    } catch {
      // A full disk or a removed folder must not end what was only to be reported.
      return
    }
    if (day !== today) void removeOldDays(dir)
    day = today
  }
  return {
    info: (entry) => write('info', entry),
    warn: (entry) => write('warn', entry),
    error: (entry) => write('error', entry),
  }
}

function formatLine(time: string, level: string, entry: LogEntry, redactor: Redactor): string {
  const text = redactor.redact(typeof entry === 'string' ? entry : JSON.stringify(entry))
  return `${JSON.stringify({ time, level, ...parseFields(text) })}\n`
}

function parseFields(text: string): object {
  if (text.startsWith('{')) {
    try {
      const fields: unknown = JSON.parse(text)
      if (typeof fields === 'object' && fields) return fields
    } catch {
      // A sentence that happens to begin with a brace.
    }
  }
  return { message: text }
}

async function removeOldDays(dir: string): Promise<void> {
  try {
    const days = (await readdir(dir)).filter((name) => DAILY_FILE.test(name)).sort()
    await Promise.all(days.slice(0, -KEPT_DAYS).map((name) => rm(join(dir, name), { force: true })))
  } catch {
    // Tried again tomorrow.
  }
}
