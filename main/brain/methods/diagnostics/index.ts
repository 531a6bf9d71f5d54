import type { DiagnosticsSnapshot } from '#contract/runtime/diagnostics.ts'
import { diagnosticRuns, diagnosticTools } from '#store/runs/diagnosticRecords.ts'

import { defineMethods } from '../handlers.ts'

/** Nothing has asked the system for these yet. */
const unknown: DiagnosticsSnapshot['permissions']['calendar'] = { state: 'unknown', nativeStatus: null, observedAt: null }

export const methods = defineMethods(({ store }) => ({
  'diagnostics.snapshot': () => ({
    schemaVersion: 1 as const,
    capturedAt: new Date().toISOString(),
    connections: [],
    connectionsTruncated: false,
    permissions: { accessibility: unknown, screenRecording: unknown, contacts: unknown, calendar: unknown },
    runs: diagnosticRuns(store),
    tools: diagnosticTools(store),
  }),
}))
