/*
 * Supplies the texts of a small status window that shows which Bots are at work and on what.
 */
import type { Section } from '../section.ts'

/**
 * The English units "s", "min" and "h" read the same for one and for many, so they need no
 * separate forms. A "Named" status needs {title}. Without one, the plain status beside it fits, as
 * an unfilled placeholder would be shown.
 */
export const section = {
  'liveIsland.windowTitle': ['Vesk Bot 实时状态', 'Vesk Bot at work'],
  'liveIsland.previous': ['上一个', 'Previous'],
  'liveIsland.next': ['下一个', 'Next'],
  'liveIsland.working': ['{count} 项进行中', '{count} at work'],
  'liveIsland.seconds': ['{count} 秒', '{count} s'],
  'liveIsland.minutes': ['{count} 分钟', '{count} min'],
  'liveIsland.hours': ['{count} 小时', '{count} h'],
  'liveIsland.onRunner': ['在 {name} 上', 'on {name}'],
  'liveIsland.open': ['查看 {bot} 的工作', 'Open the work of {bot}'],
  'liveIsland.status.waiting': ['等你确认', 'Waiting for you'],
  'liveIsland.status.waitingNamed': ['等你确认：{title}', 'Waiting for you: {title}'],
  'liveIsland.status.replying': ['正在回复', 'Writing an answer'],
  'liveIsland.status.routine': ['正在执行例行任务', 'Running a routine'],
  'liveIsland.status.routineNamed': ['例行任务：{title}', 'Routine: {title}'],
  'liveIsland.status.group': ['正在群聊中工作', 'Working in a group'],
  'liveIsland.status.chat': ['正在工作', 'Working'],
} as const satisfies Section
