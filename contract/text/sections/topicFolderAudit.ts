import type { Section } from '../section.ts'

export const section = {
  'audit.topicFolderAdded': ['添加了{name}上的文件夹 {folder}', 'Added the folder {folder} on {name}'],
  'audit.topicFolderRemoved': ['移除了{name}上的文件夹 {folder}', 'Removed the folder {folder} on {name}'],
  'audit.topicFolderMoved': ['把工作移到了{name}上的文件夹 {folder}', 'Moved the work to the folder {folder} on {name}'],
  'audit.topicFolderMoveDeclined': [
    '没有同意把工作移到{name}上的文件夹 {folder}',
    'Declined to move the work to the folder {folder} on {name}',
  ],
  'audit.outputsMigrated': [
    '已将 {moved} 个文件移到 .veskbot/out，跳过 {skipped} 个',
    'Moved {moved} files to .veskbot/out and skipped {skipped}',
  ],
} as const satisfies Section
