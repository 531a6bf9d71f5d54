/*
 * Holds the short labels around the conversations, such as the sidebar, inbox, log and routines,
 * in Chinese and English.
 */
import type { Section } from '../section.ts'

/**
 * Some labels have the same words under two keys, such as inbox and inboxShort, or routinesShort
 * and activity.routines. A new wording has to reach both.
 */
export const section = {
  'workspace.new': ['新建', 'New'],
  'workspace.newTopic': ['新话题', 'New topic'],
  'workspace.search': ['搜索对话', 'Search conversations'],
  'workspace.empty': ['还没有对话', 'No conversations yet'],
  'workspace.inbox': ['收件箱', 'Inbox'],
  'workspace.inboxShort': ['收件箱', 'Inbox'],
  'workspace.auditShort': ['记录', 'Log'],
  'workspace.routinesShort': ['例行任务', 'Routines'],
  'workspace.connectApps': ['连接应用', 'Connect apps'],
  'workspace.connectHint': ['让 Bot 使用你的应用', 'Let Bots use your apps'],
  'workspace.messageToday': ['今天 {time}', 'Today {time}'],
  'workspace.sectionMenu': ['分组设置', 'Section settings'],
  'workspace.unreadLabel': ['有新消息', 'New messages'],
  'sidebar.chats': ['对话', 'Chats'],
  'sidebar.mainBot': ['主 Bot', 'Main Bot'],
  'activity.routines': ['例行任务', 'Routines'],
  'audit.title': ['操作记录', 'Activity log'],
} as const satisfies Section
