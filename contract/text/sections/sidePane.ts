/*
 * Names the pane beside the conversation, its controls and what it says while there is nothing to
 * show. Tasks, changes, browser and preview each have a title and a sentence for the empty state,
 * under keys that end in the same word.
 */
import type { Section } from '../section.ts'

/**
 * The shortcut is written out in wideTitle and narrowTitle, the same one for both directions. If
 * the key binding changes, four texts change with it: two entries in two languages.
 */
export const section = {
  'agentWork.sidePane': ['旁边的内容', 'Beside the conversation'],
  'agentWork.tasks': ['任务', 'Tasks'],
  'preview.title': ['预览', 'Preview'],
  'sidePane.changes': ['改动', 'Changes'],
  'sidePane.browser': ['浏览器', 'Browser'],
  'sidePane.browserEntry': ['浏览器', 'Browser'],
  'sidePane.edge': ['侧栏宽度', 'Width of the pane'],
  'sidePane.wide': ['加宽', 'Make wider'],
  'sidePane.wideTitle': ['加宽（Ctrl/⌘ + Shift + E）', 'Make wider (Ctrl/⌘ + Shift + E)'],
  'sidePane.narrow': ['收窄', 'Make narrower'],
  'sidePane.narrowTitle': ['收窄（Ctrl/⌘ + Shift + E）', 'Make narrower (Ctrl/⌘ + Shift + E)'],
  'sidePane.close': ['关闭侧栏', 'Close the pane'],
  'sidePane.emptyTitle.tasks': ['还没有任务', 'No tasks yet'],
  'sidePane.empty.tasks': ['Bot 的计划、子任务和后台命令会显示在这里。', 'The Bot’s plan, its subtasks and commands that it left running appear here.'],
  'sidePane.emptyTitle.changes': ['没有改动', 'No changes'],
  'sidePane.empty.changes': ['Bot 改动的文件会显示在这里。', 'Files that the Bot changes appear here.'],
  'sidePane.emptyTitle.browser': ['没有打开的网页', 'No page is open'],
  'sidePane.empty.browser': ['Bot 浏览网页时，你可以在这里看着，也可以随时接手。', 'While the Bot is on the web you can watch here, and take over at any time.'],
  'sidePane.emptyTitle.preview': ['没有打开的文件', 'No file is open'],
  'sidePane.empty.preview': ['在对话中点开的文件会显示在这里。', 'Files that you open from the conversation appear here.'],
} as const satisfies Section
