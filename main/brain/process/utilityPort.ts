import type { RpcPort } from '#contract/rpc/port.ts'
import type { ShellPort } from '#platform/shell/api.ts'

/** A message port between owner and brain as a peer or a router takes it. Its first listener starts it. */
export function utilityPort(port: ShellPort): RpcPort {
  return {
    post: (message) => port.post(message),
    onMessage(listener) {
      const unsubscribe = port.onMessage(listener)
      port.start()
      return unsubscribe
    },
  }
}
