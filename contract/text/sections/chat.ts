/*
 * Supplies the texts around the message field and for the state of a conversation.
 */
import type { Section } from '../section.ts'

/**
 * The Chinese templates leave out blanks around {name}, since fill adds them as the value
 * requires: “给{name}发消息” becomes “给 Codex 发消息” but “给小明发消息”. After a comma, as in
 * 'chat.greetingHint', only the side facing a Han character gets one.
 */
export const section = {
  'chat.placeholder': ['给{name}发消息', 'Message {name}'],
  'chat.inputHint': ['按 Enter 发送，Shift + Enter 换行', 'Enter sends, Shift + Enter starts a new line'],
  'chat.send': ['发送', 'Send'],
  'chat.sendOptions': ['发送方式', 'Send options'],
  'chat.stop': ['停止', 'Stop'],
  'chat.you': ['你', 'You'],
  'chat.noMoreHistory': ['这是对话的开头', 'This is where the conversation begins'],
  'chat.greeting': ['今天想做点什么？', 'What would you like to do?'],
  'chat.greetingHint': ['写下你的问题或任务，{name}会马上开始。', 'Write a question or a task, and {name} gets started.'],
  'chat.thinking': ['正在思考', 'Thinking'],
  'chat.stopped': ['已停止', 'Stopped'],
  'chat.failed': ['这次没有得到回复，可以再发一次。', 'There was no reply this time. You can send it again.'],
  'chat.historyFailed': ['无法读取这段对话。', 'This conversation could not be read.'],
  'attachments.menu': ['添加附件', 'Add an attachment'],
} as const satisfies Section
