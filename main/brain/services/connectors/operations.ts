import { randomUUID } from 'node:crypto'

import type { ConnectorFailureCode } from '#contract/connectors/connector.ts'
import { type ConnectorOperation, operationPending } from '#contract/connectors/operation.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import { StartFault } from './startFault.ts'

/** Enough for every page that still waits for an end. */
const MOST_ENDED = 200
/** Pages take a silent operation for a lost one. */
const SIGN_OF_LIFE_MS = 10_000

export type Progress = (phase: ConnectorOperation['phase']) => void

/** What goes on after a method has answered, as pages follow it. */
export class Operations {
  readonly #brain: Brain
  readonly #known = new Map<string, ConnectorOperation>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  get(id: string): ConnectorOperation | undefined {
    return this.#known.get(id)
  }

  /** Begins an operation and gives its id; `work` fails with a `StartFault` where there is a reason that people understand. */
  begin(about: Pick<ConnectorOperation, 'installationId' | 'connectorId' | 'kind'>, work: (progress: Progress) => Promise<void>): string {
    const id = randomUUID()
    this.#save({ ...about, id, state: 'pending', phase: 'waiting', failureCode: null, revision: 0, createdAt: new Date().toISOString() })
    const alive = setInterval(() => this.#change(id, {}), SIGN_OF_LIFE_MS).unref()
    const end = (state: ConnectorOperation['state'], failureCode: ConnectorFailureCode | null = null): void => {
      clearInterval(alive)
      this.#change(id, { state, phase: 'finished', failureCode })
    }
    work((phase) => this.#change(id, { phase, state: phase === 'stopping' || phase === 'draining' ? 'stopping' : 'running' })).then(
      () => end('done'),
      (error: unknown) => {
        if (error instanceof DOMException && error.name === 'AbortError') return end('cancelled')
        if (!(error instanceof StartFault)) logFault(this.#brain, { module: 'connectors', event: 'operation_failed', kind: about.kind }, error)
        end('error', error instanceof StartFault ? error.code : 'connection_failed')
      },
    )
    return id
  }

  #change(id: string, change: Partial<ConnectorOperation>): void {
    const known = this.#known.get(id)
    if (known) this.#save({ ...known, ...change, revision: known.revision + 1 })
  }

  #save(operation: ConnectorOperation): void {
    this.#known.set(operation.id, operation)
    this.#brain.emit('connectors.operationChanged', operation)
    if (this.#known.size <= MOST_ENDED) return
    const oldest = [...this.#known.values()].find((known) => !operationPending(known))
    if (oldest) this.#known.delete(oldest.id)
  }
}
