import { createContext } from 'react'

export interface RestoreRequest {
  readonly id: string
  readonly requestId: string
  readonly expectedVersion: number
  readonly itemIds: string[]
}

const MAX_REQUESTS = 100

/** Restores whose answers are still awaited. Sent again unchanged, each is the same restore, whatever became of its first answer. */
export class RestoreRequests {
  readonly #requests = new Map<string, RestoreRequest>()

  get(key: string): RestoreRequest | undefined {
    return this.#requests.get(key)
  }

  /** The one that is there already, or a new one; nothing when too many are awaited. */
  begin(key: string, request: Omit<RestoreRequest, 'requestId'>): RestoreRequest | undefined {
    const known = this.#requests.get(key)
    if (known || this.#requests.size >= MAX_REQUESTS) return known
    const begun = { ...request, itemIds: [...request.itemIds], requestId: crypto.randomUUID() }
    this.#requests.set(key, begun)
    return begun
  }

  clear(key: string, requestId: string): void {
    if (this.#requests.get(key)?.requestId === requestId) this.#requests.delete(key)
  }
}

/** One for the page, so that a request outlives whatever sent it. */
export const RestoreRequestsContext = createContext(new RestoreRequests())
