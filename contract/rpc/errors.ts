import type * as z from 'zod'

/** The class of every failure that crosses a process or page boundary; the message holds the finer reason. */
export const RpcErrorCodes = {
  draftUnavailable: -32060,
  draftResolved: -32061,
  draftExpired: -32062,
  draftChanged: -32063,
  draftContentInvalid: -32064,
  draftDenied: -32065,
  draftExecutionFailed: -32066,
  invalidRequest: -32600,
  methodNotFound: -32601,
  invalidParams: -32602,
  internal: -32603,
  timeout: -32000,
  closed: -32001,
  resumeUnavailable: -32002,
  noModel: -32010,
  busy: -32011,
  idempotencyExpired: -32028,
  dispatchDenied: -32029,
  secretsUnavailable: -32012,
  imageUnsupported: -32013,
  attachmentInvalid: -32014,
  scannedPdfUnsupported: -32015,
  attachmentConversion: -32016,
  runLogMissing: -32017,
  runLogInvalid: -32018,
  unsupported: -32019,
  botNameTaken: -32020,
  mentionUnresolved: -32021,
  connectorStale: -32022,
  connectorUnavailable: -32023,
  pluginImportInvalid: -32024,
  pluginImportCommitted: -32025,
  secretExists: -32026,
  secretStale: -32027,
  runnerCleanupUnconfirmed: -32030,
  runnerTransient: -32031,
  cancelled: -32032,
  routineReauthorizationRequired: -32033,
} as const

export class RpcError extends Error {
  override readonly name = 'RpcError'
  /** As a rule one of `RpcErrorCodes`; a far side may send any integer. */
  readonly code: number
  declare readonly data?: unknown

  constructor(code: number, message: string, data?: unknown) {
    super(message)
    this.code = code
    if (data !== undefined) this.data = data
  }
}

const MAX_REPORTED_ISSUES = 5
const MAX_REPORTED_KEYS = 8

/** Where and how a value broke its schema, in names only, so that a log never holds the value itself. */
export interface ValidationIssue {
  path: string
  code: string
  keys?: string[]
}

export function validationIssues(refusal: z.ZodError): ValidationIssue[] {
  return refusal.issues.slice(0, MAX_REPORTED_ISSUES).map((issue) => ({
    path: issue.path.map(String).join('.'),
    code: issue.code,
    ...(issue.code === 'unrecognized_keys' && { keys: issue.keys.slice(0, MAX_REPORTED_KEYS) }),
  }))
}

/** The longest delay that timers take; past it they would fire at once. */
const MAX_TIMEOUT_MS = 2 ** 31 - 1

export function validateTimeout(milliseconds: number): number {
  if (milliseconds > 0 && milliseconds <= MAX_TIMEOUT_MS) return milliseconds
  throw new RangeError('Invalid RPC timeout')
}
