import type { ChatDependencyNotice, ChatNotice } from '#contract/notices/notice.ts'

import { type Brain, defineService } from '../../brain.ts'

/** Tells people facts about the work around a run, between the messages of its conversation. */
class Notices {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** A notice that has changed is told again, whole and under its id. */
  tell(notice: ChatNotice): void {
    this.#brain.store.notices.save(notice)
    this.#brain.emit('chat.notice', notice)
  }

  tellDependency(notice: ChatDependencyNotice): void {
    this.#brain.store.notices.saveDependency(notice)
    this.#brain.emit('chat.dependencyNotice', notice)
  }
}

export const services = defineService((brain) => new Notices(brain))
