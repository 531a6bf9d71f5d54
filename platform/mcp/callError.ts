/** What reached the server of a call that failed. After "may_have_run" and "invalid_result" it may have happened. */
export type Delivery = 'not_sent' | 'may_have_run' | 'server_error' | 'invalid_result' | 'unauthorized'

export class McpCallError extends Error {
  override readonly name = 'McpCallError'
  readonly delivery: Delivery

  constructor(delivery: Delivery, message: string, options?: ErrorOptions) {
    super(message, options)
    this.delivery = delivery
  }
}
