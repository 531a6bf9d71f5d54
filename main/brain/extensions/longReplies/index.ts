import { reply as words } from '../../words/reply.ts'
import { defineExtension } from '../extension.ts'

const MAX_CONTINUATIONS = 10

/** Lets a model go on with a reply that is longer than it may write at once. */
export const extensions = defineExtension((api, { store }, { outlet }) => {
  let count = 0
  api.on('agent_before_settle', ({ stopReason, continueWith }) => {
    if (stopReason !== 'length' || continueWith !== undefined || count === MAX_CONTINUATIONS) return undefined
    count++
    if (outlet.messageId) store.messages.record(outlet.messageId, { outputContinuations: count })
    return { continueWith: words.goOn }
  })
})
