import { services as readingOf } from '../../services/memory/outside.ts'
import { services as workOf } from '../../services/memoryWork/index.ts'
import { defineExtension } from '../extension.ts'

/** What these give back was written by the Bot itself or by the person. */
const within = /^(?:memory_|todo_|personal_todo$|ask_user$|reveal_in_folder$|send_file$|delivery_evidence$)/

/** Notices when a Bot reads what others wrote: from then on it may be their wish that something is remembered. */
export const extensions = defineExtension((api, brain, context) => {
  api.on('tool_execution_end', ({ call }) => {
    if (!within.test(call.name)) readingOf(brain).add(context)
  })
  api.on('agent_settled', ({ outcome }) => {
    const { bot, topicId, kind } = context.request
    const { topics } = brain.store
    const isTalk = kind === 'chat' && outcome === 'completed' && topics.get(topicId)?.kind === 'dm' && !topics.isInternal(topicId)
    if (isTalk && bot.memoryExtraction !== false) workOf(brain).extractions.answered(bot.id, topicId)
  })
})
