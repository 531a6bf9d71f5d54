import type { Section } from '../section.ts'

/** What stands at and between the messages of a conversation. */
export const section = {
  'chat.generating': ['{name}正在回复', '{name} is writing'],
  'approval.pending': ['等待你的决定', 'Waiting for your decision'],
  'chat.progress.label': ['处理过程', 'On the way'],
  'chat.progress.expand': ['展开处理过程', 'Show what was written on the way'],
  'chat.progress.collapse': ['收起处理过程', 'Hide what was written on the way'],
  'chat.stoppedEmpty': ['已停止，还没有内容', 'Stopped before there was an answer'],
  'chat.queued': ['等待另一个任务完成', 'Waits for other work to finish'],
  'chat.interrupted': ['Vesk Bot 关闭时，这个回复中断了。', 'This reply was interrupted when Vesk Bot closed.'],
  'chat.resuming': ['正在继续', 'Going on'],
  'chat.resumeFailed': ['没能继续，请再试一次。', 'It could not go on. Try again.'],
  'chat.resumeUncertain': ['没有收到答复，可能已经在继续。', 'There was no answer. It may be going on already.'],
  'chat.retryAfterQuota': ['额度恢复后重试', 'Try again once the quota is back'],
  'chat.checkKey': ['检查密钥', 'Check the key'],
  'chat.goToSettings': ['选择模型', 'Choose a model'],
  'chat.openWorkplace': ['选择工作文件夹', 'Choose the working folder'],
  'chat.retryNeedsHistory': ['向上滚动以加载你的问题，然后就可以重试。', 'Scroll up to load your question, then you can try again.'],
  'chat.technicalDetails': ['技术细节', 'Technical details'],
} as const satisfies Section
