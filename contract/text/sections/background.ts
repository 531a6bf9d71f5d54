/*
 * Supplies what the user reads when the database can't be opened, the background service doesn't
 * start or the window keeps closing. Most of these texts say what happened and what to do next,
 * and some need a path or a limit filled in by the caller.
 */
import type { Section } from '../section.ts'

/**
 * A caller has to pass the variables a text names ({folder}, {max} or {logsFolder}), because fill
 * leaves a placeholder without a value visible. In Chinese the curly quotes around {folder} are
 * not Han characters, so no blank slips in between quote and path. The text for {max} brings its
 * own blanks: with 100 it reads “不超过 100 字节”, without doubled spacing. The text for an unreadable
 * database promises that the damaged file stays in {folder}, so code that starts a new database
 * has to keep it there.
 */
export const section = {
  'startup.databaseUnreadable': [
    'Vesk Bot 的数据库已损坏，无法读取。你可以用新的数据库继续；损坏的文件会保留在“{folder}”中，不会被删除。',
    'Vesk Bot can’t read its database, because the file is damaged. You can go on with a new one. The damaged file stays in “{folder}”.',
  ],
  'startup.databaseRestore': ['使用上次的副本', 'Use the last copy'],
  'startup.databaseAnew': ['重新开始', 'Start anew'],
  'startup.newerData': [
    '这些数据由更新版本的 Vesk Bot 保存。请安装最新版本后再打开。',
    'This data was saved by a newer version of Vesk Bot. Install the latest version to open it.',
  ],
  'background.startupTimeout': [
    'Vesk Bot 的后台服务没有及时启动。请重试；如果仍然打不开，请重新启动电脑。',
    'The Vesk Bot background service did not start in time. Try again, and restart your computer if it still does not open.',
  ],
  'background.startupOldVersion': [
    '旧版本的 Vesk Bot 仍在后台运行。请先退出它，然后重试。',
    'An older version of Vesk Bot is still running in the background. Quit it first, then try again.',
  ],
  'background.startupDataFolderUnsafe': [
    '其他账户可以更改数据文件夹“{folder}”，因此 Vesk Bot 没有打开它。请把文件夹的权限改为仅限你自己，然后重试。',
    'Other accounts can change the data folder “{folder}”, so Vesk Bot did not open it. Give only yourself access to the folder, then try again.',
  ],
  'background.startupDataFolderPathTooLong': [
    '数据文件夹的路径太长：“{folder}”。请换用不超过 {max} 字节的路径。',
    'The path of the data folder is too long: “{folder}”. Choose one of at most {max} bytes.',
  ],
  'background.startupDataFolderFull': [
    '磁盘已满，Vesk Bot 无法在“{folder}”中保存数据。请腾出一些空间，然后重试。',
    'The disk is full, so Vesk Bot can’t save anything in “{folder}”. Free some space, then try again.',
  ],
  'background.startupDataFolderUnwritable': [
    'Vesk Bot 无法在数据文件夹“{folder}”中写入。请检查该文件夹的权限以及磁盘是否为只读，然后重试。',
    'Vesk Bot can’t write to its data folder “{folder}”. Check the folder’s permissions and whether the disk is read-only, then try again.',
  ],
  'background.startupFailed': [
    'Vesk Bot 无法启动。请重试；如果仍然失败，可以在“{logsFolder}”中查看日志。',
    'Vesk Bot could not start. Try again. If it keeps failing, the logs are in “{logsFolder}”.',
  ],
  'background.windowCrashes': [
    'Vesk Bot 的窗口接连意外关闭。Bot 仍在后台运行。',
    'The window of Vesk Bot keeps closing unexpectedly. Your Bots go on in the background.',
  ],
  'background.startupRetry': ['重试', 'Try again'],
  'background.startupQuit': ['退出', 'Quit'],
} as const satisfies Section
