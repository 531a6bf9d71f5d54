import type { ConnectorFailureCode } from '#contract/connectors/connector.ts'
import type { ConnectorStartFailure } from '#contract/connectors/diagnostics.ts'

/** Why a connection couldn't be opened, as its settings keep it. */
export class StartFault extends Error {
  override readonly name = 'StartFault'
  readonly code: ConnectorFailureCode
  readonly details: ConnectorStartFailure | undefined

  constructor(code: ConnectorFailureCode, details?: ConnectorStartFailure, options?: ErrorOptions) {
    super(code, options)
    this.code = code
    this.details = details
  }
}
