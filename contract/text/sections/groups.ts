/*
 * Supplies the texts for groups: roles of members, mentions, the empty state and topics that can
 * only be read.
 */
import type { Section } from '../section.ts'

/**
 * {coordinator} opens its Chinese sentence, so only its end can get a blank: “Codex 会统筹”. In
 * “对{name}说” both sides can, which gives “对 Codex 说”. One key here begins with "chat.", so the
 * prefix alone doesn't tell the section.
 */
export const section = {
  'group.member': ['成员', 'Member'],
  'group.coordinator': ['统筹', 'Coordinator'],
  'group.modeFailed': ['没能读取或更改工作方式。', 'How the group works could not be read or changed.'],
  'chat.groupAdditionTarget': ['不清楚这条消息是给谁的。请用 @ 从列表中选择一位成员。', 'It isn’t clear whom this is for. Choose one member from the list after an @.'],
  'group.empty': ['说说你们要一起做什么', 'Say what you want to do together'],
  'group.emptyHint': ['{coordinator}会统筹大家的工作。用 @ 可以直接找某位成员。', '{coordinator} coordinates the work. Write @ to turn to one member.'],
  'group.deleted': ['这个群组或任务已经不在了。', 'This group or task is no longer there.'],
  'group.panel': ['群组信息', 'About this group'],
  'group.topicLinkedHistory': ['这是更早的话题，只能查看。', 'This is an earlier topic, which can only be read.'],
  'group.topicReadonly': ['这个话题已归档，只能查看。', 'This topic is archived and can only be read.'],
  'group.mentionMember': ['对{name}说', 'Turn to {name}'],
  'group.mention': ['提及成员', 'Mention a member'],
} as const satisfies Section
