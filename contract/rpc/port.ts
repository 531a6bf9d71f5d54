import type { PortStreamMessage, RpcMessage, RpcRequest } from './frames.ts'

type Unsubscribe = () => void

/**
 * What a transport offers to a peer. All that it carries keeps one order. The optional members are what only some
 * transports can do; a peer uses those that are there.
 */
export interface RpcPort {
  /** May throw when the message cannot be sent. */
  post(message: RpcMessage): void
  onMessage(listener: (message: unknown) => void): Unsubscribe
  /** Takes requests in place of `post`, with their deadline in milliseconds since 1970. */
  postRequest?(message: RpcRequest, expiresAt: number): void
  cancelRequest?(id: string): void
  onRequestCancel?(listener: (id: string) => void): Unsubscribe
  sendStream?(frame: PortStreamMessage): void
  onRequestStream?(listener: (frame: PortStreamMessage) => void): Unsubscribe
  /** A port that is closed already reports it right after the subscription. */
  onClose?(listener: () => void): Unsubscribe
  dispose?(): void
}
