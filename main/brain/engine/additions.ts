import { chatAddition, type ChatAddition, type ChatAdditionMode } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import { recordedFacts } from '#contract/chat/usage.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { AgentInput } from '#platform/agent/run.ts'
import type { Store } from '#store/store.ts'

const MAX_WAITING = 20

interface Waiting {
  readonly input: AgentInput
  message: Message
}

/** The messages that the person adds to one run while it works. */
export class Additions {
  readonly #store: Store
  readonly #announce: (message: Message) => void
  readonly #waiting: Waiting[] = []
  #received: Message[] = []

  /** `announce` hears of each message whose state moves. */
  constructor(store: Store, announce: (message: Message) => void) {
    this.#store = store
    this.#announce = announce
  }

  /** Fails before anything is stored when the run holds too many already. */
  requireRoom(): void {
    if (this.#waiting.length >= MAX_WAITING) throw new RpcError(RpcErrorCodes.busy, 'append_full')
  }

  add(message: Message, input: AgentInput): void {
    this.#waiting.push({ message, input })
  }

  setMode(requestId: string, mode: ChatAdditionMode): Message {
    const waiting = this.#waiting.find(({ message }) => message.id === requestId)
    if (!waiting) throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
    waiting.message = this.#mark(waiting.message, { mode })
    return waiting.message
  }

  /** What the run reads next: at a step only what is to steer it, at its end everything. */
  take(at: 'turn' | 'end'): AgentInput[] {
    this.#settleReceived('processed')
    const taken = this.#waiting.filter(({ message }) => at === 'end' || chatAddition(message)?.mode === 'steer')
    for (const addition of taken) this.#waiting.splice(this.#waiting.indexOf(addition), 1)
    this.#received = taken.map(({ message }) => this.#mark(message, { state: 'received' }))
    return taken.map(({ input }) => input)
  }

  /** The run is over; what it never read is the person's again. */
  close(wasInterrupted: boolean): void {
    this.#settleReceived(wasInterrupted ? 'interrupted' : 'processed')
    for (const { message } of this.#waiting.splice(0)) this.#mark(message, { state: 'unsent' })
  }

  #settleReceived(state: ChatAddition['state']): void {
    for (const message of this.#received.splice(0)) this.#mark(message, { state })
  }

  #mark(message: Message, change: Partial<ChatAddition>): Message {
    const marked = this.#store.messages.record(message.id, { chatAddition: { ...chatAddition(message), ...change } }) ?? message
    this.#announce(marked)
    return marked
  }
}

/** An addition as it is when the process that held it is gone: nobody told its message so. */
export function withFinalState(message: Message): Message {
  const addition = chatAddition(message)
  if (addition?.state !== 'queued' && addition?.state !== 'received') return message
  const state = addition.state === 'queued' ? 'unsent' : 'interrupted'
  return { ...message, usage: { ...recordedFacts(message), chatAddition: { ...addition, state } } }
}
