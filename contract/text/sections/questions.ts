import type { Section } from '../section.ts'

/** What Bots ask the person before they go on. */
export const section = {
  'execution.questionTitle': ['想先问你', 'A question first'],
  'execution.questionChoose': ['选择一个回答', 'Choose an answer'],
  'execution.questionRecommended': ['推荐', 'Recommended'],
  'execution.questionCustom': ['自己写一个回答', 'Write your own answer'],
  'execution.questionContinue': ['回答', 'Answer'],
  'execution.questionAnswered': ['你的回答：{answer}', 'You answered: {answer}'],
  'execution.questionPermissionNote': [
    '这只是回答，不会改变权限。需要许可时，Bot 会另外问你。',
    'This is only an answer and changes no permission. Where one is needed, the Bot asks you for it.',
  ],
  'execution.questionError': ['没有送达，请再试一次。', 'Your answer didn’t arrive. Try again.'],
  'execution.questionChanged': ['问题变了，请重新选择。', 'The question has changed. Choose again.'],
  'execution.questionAlreadyAnswered': ['这个问题已经回答过了。', 'This question has been answered already.'],
  'execution.questionUnavailable': ['这个问题已经不能回答了。', 'This question can’t be answered any more.'],
  'execution.questionBusy': ['Bot 正在忙，请稍后再回答。', 'The Bot is busy. Answer in a moment.'],
  'execution.questionTimeout': ['没有及时得到确认，请查看对话。', 'There was no answer in time. Look into the conversation.'],
  'execution.questionDisconnected': ['连接中断了，请再试一次。', 'The connection was lost. Try again.'],
  'execution.questionNoModel': ['还没有可用的模型，Bot 无法继续。', 'There is no model to go on with yet.'],
  'execution.questionSecrets': ['读不到保存的密钥，Bot 无法继续。', 'The saved keys can’t be read, so the Bot can’t go on.'],
  'group.plan.limit.question': ['群组试过了所有办法。接下来怎么做？', 'The group has tried everything. How should it go on?'],
  'group.plan.limit.extend': ['再试几次', 'Keep trying'],
  'group.plan.limit.extendHint': ['继续按计划工作，会产生更多费用。', 'Work goes on by the plan and costs more.'],
  'group.plan.limit.solo': ['让一个 Bot 完成', 'Let one Bot finish'],
  'group.plan.limit.soloHint': ['由统筹自己做完剩下的部分。', 'The coordinator does the rest alone.'],
  'group.plan.limit.end': ['到此为止', 'Stop here'],
  'group.plan.limit.endHint': ['保留已经完成的部分。', 'What is done stays.'],
  'workspace.inboxDismissQuestion': ['不再需要', 'No longer needed'],
  'workspace.inboxDismissed': ['已关闭，没有回答', 'Closed without an answer'],
} as const satisfies Section
