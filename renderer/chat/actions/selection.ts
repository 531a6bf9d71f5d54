import type { Message } from '#contract/chat/message.ts'

import { Store } from '../../base/stores/store.ts'

export interface SelectionState {
  /** Messages are being chosen. */
  isOn: boolean
  chosen: readonly Message[]
}

/** So many go out together. */
const MAX_CHOSEN = 50

/** Several messages of one conversation, to do something with all of them. */
export class Selection extends Store<SelectionState> {
  constructor() {
    super({ isOn: false, chosen: [] })
  }

  readonly begin = (message: Message): void => this.patch({ isOn: true, chosen: [message] })
  readonly end = (): void => this.patch({ isOn: false, chosen: [] })

  readonly toggle = (message: Message): void => {
    const { chosen } = this.getSnapshot()
    const others = chosen.filter(({ id }) => id !== message.id)
    if (others.length < chosen.length) return this.patch({ chosen: others })
    if (chosen.length < MAX_CHOSEN) this.patch({ chosen: [...chosen, message].toSorted((a, b) => a.createdAt.localeCompare(b.createdAt)) })
  }
}
