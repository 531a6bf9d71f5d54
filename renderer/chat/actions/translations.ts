import type { Message } from '#contract/chat/message.ts'
import type { Language } from '#contract/text/language.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import { Store } from '../../base/stores/store.ts'

export interface MessageTranslation {
  language: Language
  /** Missing until it is there. */
  text?: string
  hasFailed?: true
}

/** What the person had translated in one conversation, by the message's id. */
export class Translations extends Store<Readonly<Record<string, MessageTranslation | undefined>>> {
  constructor() {
    super({})
  }

  async translate(peer: BrainPeer, { id, conversationId }: Message, language: Language): Promise<void> {
    const known = this.getSnapshot()[id]
    if (known?.language === language && !known.hasFailed) return
    const asked: MessageTranslation = { language }
    this.patch({ [id]: asked })
    const done = await peer
      .call('messages.translate', { conversationId, messageId: id, language })
      .catch((): MessageTranslation => ({ language, hasFailed: true }))
    // It may have been hidden meanwhile, or asked for in another language.
    if (this.getSnapshot()[id] === asked) this.patch({ [id]: done })
  }

  readonly hide = (id: string): void => this.patch({ [id]: undefined })
}
