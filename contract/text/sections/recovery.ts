import type { Section } from '../section.ts'

/** How a reply goes on that didn't come to its end. */
export const section = {
  'recovery.title': ['继续这个回复…', 'Go on with this reply…'],
  'chat.adjustModel': ['换一个能写得更长的模型…', 'Choose a model that can write more…'],
  'chat.recoverModel': ['继续这个回复', 'Go on with this reply'],
  'chat.recoverModelHelp': [
    '{name}会从中断的地方继续，不会重复已经完成的步骤。新的模型今后也会用于它的回复。',
    '{name} goes on where it stopped, and repeats nothing that is done. It keeps the model that you choose here.',
  ],
  'recovery.goOn': ['继续', 'Go on'],
  'recovery.check': ['再次确认', 'Make sure'],
  'recovery.failed': ['没能继续，请再试一次。', 'It could not go on. Try again.'],
  'recovery.uncertain': ['没有收到答复，可能已经在继续。', 'There was no answer. It may be going on already.'],
  'recovery.status': ['保留的内容', 'What is left of it'],
  'recovery.readFailed': ['无法查看能否继续。', 'It could not be found out whether this can go on.'],
  'recovery.refresh': ['再查看一次', 'Look again'],
  'recovery.continuation.ready': ['这个回复可以继续。', 'This reply can go on.'],
  'recovery.continuation.already_requested': ['已经在继续，或已经完成。', 'It is going on already, or has done so.'],
  'recovery.continuation.active': ['Bot 还在处理这个回复。', 'The Bot is still at work on it.'],
  'recovery.continuation.unavailable': ['这个回复不能继续，请重新发送你的消息。', 'It can’t go on. Send your message again instead.'],
  'recovery.session.available': ['Bot 记得已经做过的事。', 'The Bot remembers what it has done.'],
  'recovery.session.missing': ['Bot 只记得这段对话中的文字。', 'The Bot only remembers the text of this conversation.'],
  'recovery.filesRetained': ['改动过的文件都有备份。', 'The files that it changed were kept as they were before.'],
  'recovery.openFiles': ['查看改动', 'See the changes'],
} as const satisfies Section
