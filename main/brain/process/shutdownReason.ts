import { RpcError } from '#contract/rpc/errors.ts'

const IDENTIFIER = /^[a-z][a-z0-9_]{0,63}$/

/** Names a failure for a log line without quoting a message that may hold anything. */
export function shutdownReason(error: unknown): string {
  if (!(error instanceof Error)) return typeof error
  const identifier = IDENTIFIER.test(error.message) ? error.message : undefined
  if (error instanceof RpcError) return ['rpc', error.code, identifier].filter((part) => part !== undefined).join(' ')
  return identifier ?? error.name
}
