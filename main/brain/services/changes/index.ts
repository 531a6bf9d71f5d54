/*
 * Builds the parts that serve changes for one brain and answers status requests through them. File
 * versions and line counts share a single comparer, which is disposed when the brain stops. A
 * status request first opens the checkout, then hands it to `readStatus` together with the counter
 * and a teller bound to the folder.
 */
import type { ChangesStatus } from '#contract/changes/status.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import { openComparing } from '#platform/files/compare.ts'

import { type Brain, defineService } from '../../brain.ts'
import { openCheckout } from './checkout.ts'
import { GitVersions } from './gitVersions.ts'
import { LineCounter } from './lineCounter.ts'
import { readStatus, type StatusRequest } from './status.ts'
import { Watches } from './watches.ts'
import { Writes } from './writes.ts'

/** What changed in the folders of conversations, by Git, and what people do with it. */
class Changes {
  readonly versions: GitVersions
  readonly writes: Writes
  readonly watches: Watches
  readonly #brain: Brain
  readonly #counter: LineCounter

  constructor(brain: Brain) {
    this.#brain = brain
    const comparing = openComparing()
    brain.onStop(() => comparing[Symbol.asyncDispose]())
    this.#counter = new LineCounter(comparing, brain.stopping)
    this.versions = new GitVersions(brain, comparing)
    // Needs `versions` to be set already, so that writing and showing files go through the same
    // reader.
    this.writes = new Writes(brain, this.versions)
    this.watches = new Watches(brain)
  }

  async status(target: ChangesTarget, request: StatusRequest, signal: AbortSignal): Promise<ChangesStatus> {
    const checkout = await openCheckout(this.#brain, target)
    return readStatus(checkout, request, this.#counter, this.watches.teller(target, checkout.root.path, 'stats'), signal)
  }
}

export const services = defineService((brain) => new Changes(brain))
