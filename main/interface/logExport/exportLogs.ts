/*
 * Asks where to save, gathers diagnostics and logs in memory, and writes them as one zip. The
 * signal that joins the closing of the window with a time limit runs through every step after the
 * dialog. Diagnostics may be missing and are then filled with unknowns, but a log that cannot be
 * read fails the whole export.
 */
import { writeFile } from 'node:fs/promises'
import { release } from 'node:os'
import { join } from 'node:path'

import { type DiagnosticsSnapshot, DiagnosticsSnapshotSchema } from '#contract/runtime/diagnostics.ts'
import { createZip } from '#platform/base/zip.ts'
import type { Shell, ShellWindow } from '#platform/shell/api.ts'

import { collectLogs, LOG_TAIL_BYTES } from './collectLogs.ts'

export interface LogExport {
  readonly shell: Pick<Shell, 'app' | 'dialogs'>
  readonly window: Pick<ShellWindow, 'onClosed'>
  readonly dataDir: string
  /** Asks the brain, through its owner. */
  readonly snapshot: (signal: AbortSignal) => Promise<unknown>
}

const TIMEOUT_MS = 15_000
/** Of the brain, the owner and the interface. */
const FOLDERS = ['logs', 'host-logs', 'gui-logs']

/** Saves the logs of all processes where the person wants them, for a problem report. */
export async function exportLogs({ shell, window, dataDir, snapshot }: LogExport): Promise<'saved' | 'canceled' | 'failed'> {
  const abort = new AbortController()
  const stopWatching = window.onClosed(() => abort.abort())
  try {
    const today = new Date().toISOString().slice(0, 10).replaceAll('-', '')
    const defaultPath = `veskbot-logs-${today}.zip`
    const path = await shell.dialogs.save({ defaultPath, filters: [{ name: 'Zip', extensions: ['zip'] }] })
    if (!path) return 'canceled'
    // The time limit starts after the dialog, so the person can take as long as they like to
    // choose a place.
    const signal = AbortSignal.any([abort.signal, AbortSignal.timeout(TIMEOUT_MS)])
    // The bundle is complete before `writeFile` opens the path, so a failure while gathering
    // leaves no file behind.
    await writeFile(path, await bundle(shell, dataDir, snapshot, signal), { signal })
    return 'saved'
  } catch {
    return 'failed'
  } finally {
    stopWatching()
  }
}

async function bundle({ app }: LogExport['shell'], dataDir: string, snapshot: LogExport['snapshot'], signal: AbortSignal): Promise<Buffer> {
  // An answer of the wrong shape counts like no answer. The catch also swallows an abort, which is
  // why the signal is checked again right after it.
  const known = await snapshot(signal).then((value) => DiagnosticsSnapshotSchema.parse(value)).catch(() => undefined)
  signal.throwIfAborted()
  const logs = []
  for (const folder of FOLDERS) logs.push(...await collectLogs(join(dataDir, folder), folder, signal))
  signal.throwIfAborted()
  const now = new Date()
  // The order matters: fields below the spread win over equal ones in the snapshot.
  // `getTimezoneOffset` counts minutes west of UTC, so its sign is turned: two hours east is -120
  // there and 120 in the report.
  const diagnostics = {
    ...(known ?? nothingKnown(now)),
    snapshotStatus: known ? 'available' : 'unavailable',
    app: { version: app.version, commit: null },
    system: {
      platform: process.platform,
      version: release(),
      architecture: process.arch,
      language: app.locale,
      timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
      utcOffsetMinutes: -now.getTimezoneOffset(),
    },
    logTimeFormat: 'UTC ISO-8601',
    logTailLimitBytes: LOG_TAIL_BYTES,
  }
  return createZip([...logs, { name: 'diagnostics.json', bytes: Buffer.from(JSON.stringify(diagnostics, null, 2)), modified: now }])
}

/**
 * Has the full shape of a snapshot, so a reader of the report finds the same fields whether or not
 * the brain answered.
 */
function nothingKnown(now: Date): DiagnosticsSnapshot {
  const unknown = { state: 'unknown', nativeStatus: null, observedAt: null } as const
  return {
    schemaVersion: 1,
    capturedAt: now.toISOString(),
    connections: [],
    connectionsTruncated: false,
    permissions: { accessibility: unknown, screenRecording: unknown, contacts: unknown, calendar: unknown },
    runs: [],
    tools: [],
  }
}
