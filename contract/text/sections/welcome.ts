/*
 * Holds the words of the first screens, in Chinese and English: what the app offers, which Bots
 * join for the kind of work that is chosen, and a first question to press.
 */
import type { Section } from '../section.ts'

/**
 * The title and body of a welcome.value entry are read together. In English the approval body only
 * makes sense after its title: "They ask first", then "Before they change files or run commands."
 * Reword the two as one.
 */
export const section = {
  'welcome.title': ['欢迎使用 Vesk Bot', 'Welcome to Vesk Bot'],
  'welcome.subtitle': ['和几个 AI 助手一起，在这台电脑上把事情做完。', 'Get things done on this computer, with AI agents beside you.'],
  'welcome.value.team.title': ['各有所长的 Bot', 'Bots with a trade'],
  'welcome.value.team.body': ['每个 Bot 有自己的性格、工作方法和权限。', 'Each has a character, a way of working and rights of its own.'],
  'welcome.value.local.title': ['留在你的电脑上', 'At home on your computer'],
  'welcome.value.local.body': ['对话和文件保存在这里，你选择的模型只收到回答所需的内容。', 'Conversations and files are kept here. The model that you choose gets what it needs to answer.'],
  'welcome.value.approval.title': ['先问过你', 'They ask first'],
  'welcome.value.approval.body': ['改文件、运行命令之前会征求同意，对文件的改动可以撤回。', 'Before they change files or run commands. What they did to files can be undone.'],
  'welcome.bots.title': ['你主要做什么？', 'What do you mostly do?'],
  'welcome.bots.subtitle': ['选一项，就有合适的 Bot 来帮忙。以后可以随时增减。', 'Choose one, and Bots that fit will join you. You can change them at any time.'],
  'welcome.bots.yours': ['它们会加入', 'These will join you'],
  'builtin.firstBot.skip': ['暂时跳过', 'Not now'],
  'welcome.meet.title': ['从一个问题开始', 'Begin with a question'],
  'welcome.meet.subtitle': ['点一下，就会得到回答。', 'Press one, and the answer is on its way.'],
  'welcome.vesk.chat': ['直接开始对话', 'Just start chatting'],
} as const satisfies Section
