import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

/** Nobody answered, so nobody knows whether the request took effect. A refusal is an answer. */
export const isUncertain = (error: unknown): boolean =>
  error instanceof RpcError
    ? error.code === RpcErrorCodes.timeout || error.code === RpcErrorCodes.closed
    : error instanceof DOMException && error.name === 'TimeoutError'
