/*
 * Puts together a snapshot for diagnostics: the connections from the diagnostics service, and the
 * recent state of runs and tools from the store. System permissions are reported as unknown.
 */
import { type DiagnosticsSnapshot, MAX_DIAGNOSTIC_CONNECTIONS } from '#contract/runtime/diagnostics.ts'
import { diagnosticRuns, diagnosticTools } from '#store/runs/diagnosticRecords.ts'

import { services as diagnosticsOf } from '../../services/diagnostics/index.ts'
import { defineMethods } from '../handlers.ts'

/** Nothing has asked the system for these yet. */
const unknown: DiagnosticsSnapshot['permissions']['calendar'] = { state: 'unknown', nativeStatus: null, observedAt: null }

export const methods = defineMethods((brain) => ({
  'diagnostics.snapshot'() {
    // Read once, so that the shortened list and its flag speak of the same connections. Exactly
    // the maximum leaves the flag false, one more sets it.
    const connections = diagnosticsOf(brain).connections()
    return {
      schemaVersion: 1 as const,
      capturedAt: new Date().toISOString(),
      connections: connections.slice(0, MAX_DIAGNOSTIC_CONNECTIONS),
      connectionsTruncated: connections.length > MAX_DIAGNOSTIC_CONNECTIONS,
      permissions: { accessibility: unknown, screenRecording: unknown, contacts: unknown, calendar: unknown },
      runs: diagnosticRuns(brain.store),
      tools: diagnosticTools(brain.store),
    }
  },
}))
