import type { DiagnosticConnection } from '#contract/runtime/diagnostics.ts'

import { defineService } from '../../brain.ts'

interface Diagnostics {
  /** Whoever keeps the connections puts itself here. */
  connections: () => readonly DiagnosticConnection[]
}

/** What the log's export is told of the brain's parts. */
export const services = defineService((): Diagnostics => ({ connections: () => [] }))
