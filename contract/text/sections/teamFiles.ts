/*
 * Holds the words for saving a Bot or a group as a file and for making Bots from such a file, in
 * Chinese and English. The notes on saving say what the file holds and what it leaves out.
 */
import type { Section } from '../section.ts'

/**
 * leftOut.one is the English singular: a count of 1 gives "1 skill", while 3 falls back to leftOut
 * and gives "3 skills". Chinese has no such form, but an entry is a pair, so its text is repeated.
 */
export const section = {
  'workspace.share': ['保存为文件', 'Save as a file'],
  'teams.exportBotNote': [
    '别人可以用这个文件创建同样的 Bot。文件中有它的性格、规范和权限，没有对话、记忆和密钥。',
    'Others can make the same Bot from this file. It holds the Bot’s character, norms and permissions, but no conversations, memories or keys.',
  ],
  'teams.exportNote': [
    '别人可以用这个文件创建同样的群组和成员。文件中没有对话、记忆和密钥。',
    'Others can make the same group and its members from this file. It holds no conversations, memories or keys.',
  ],
  'teams.saveCancelled': ['没有保存。', 'Nothing was saved.'],
  'teams.choose': ['打开文件', 'Open a file'],
  'teams.review': ['这个文件会创建以下内容。文件来自别人，请先看一遍。它们不会得到比你的设置更多的权限。', 'This file makes what follows. Somebody else wrote it, so read it first. Nobody in it gets more rights than your settings give.'],
  'teams.leftOut': ['文件中的 {count} 项技能不能一起创建。', '{count} skills in the file can’t come along.'],
  'teams.leftOut.one': ['文件中的 {count} 项技能不能一起创建。', '{count} skill in the file can’t come along.'],
  'teams.busy': ['已经有一个文件窗口打开了。', 'Another window for choosing a file is open already.'],
  'teams.unreadable': ['无法从这个文件创建 Bot。', 'No Bots can be made from this file.'],
  'teams.expired': ['打开文件后过了太久，请重新打开。', 'The file was opened too long ago. Open it again.'],
} as const satisfies Section
