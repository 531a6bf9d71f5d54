/*
 * Words the log entries about a topic's folders and about old outputs that were moved.
 */
import type { Section } from '../section.ts'

/**
 * The languages order {name} and {folder} differently, so the values are matched by name and not
 * by position.
 */
export const section = {
  'audit.topicFolderAdded': ['话题追加可写文件夹', 'Writable folder added to topic'],
  'audit.topicFolderRemoved': ['话题移除可写文件夹', 'Writable folder removed from topic'],
  'audit.topicFolderMoved': ['话题工作文件夹换到执行端「{name}」的 {folder}', 'Moved the topic’s work to the folder {folder} on {name}'],
  'audit.topicFolderMoveDeclined': ['拒绝把话题换到执行端「{name}」的 {folder}', 'Declined to move the topic to the folder {folder} on {name}'],
  'audit.outputsMigrated': [
    '旧产出移到 .veskbot/out：{moved} 项，{skipped} 项因同名留在原处',
    'Old outputs moved to .veskbot/out: {moved} moved, {skipped} left in place (name taken)',
  ],
} as const satisfies Section
