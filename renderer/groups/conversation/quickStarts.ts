import type { Message } from '#contract/chat/message.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import { GroupQuickStartsSchema } from '#contract/groups/group.ts'

/** Before the list that a welcome ends with. */
const HEADINGS = ['可以这样开始：', 'Try starting with:']

/** What a group's welcome suggests to begin with, each once. */
export function quickStarts(message: Message): readonly string[] {
  const { role, runId, status } = message
  if (role !== 'assistant' || runId !== null || status !== 'done') return []
  return [...new Set(GroupQuickStartsSchema.safeParse(recordedFact(message, 'groupQuickStarts')).data)]
}

/** The welcome's text without the list, which is shown as buttons. */
export function withoutQuickStarts(message: Message): string {
  const { content } = message
  const list = GroupQuickStartsSchema.safeParse(recordedFact(message, 'groupQuickStarts')).data?.map((text) => `- ${text}`).join('\n')
  if (list === undefined) return content
  const block = HEADINGS.map((heading) => `${heading}\n${list}`).find((text) => content === text || content.endsWith(`\n\n${text}`))
  return block === undefined ? content : content.slice(0, -block.length).trimEnd()
}
