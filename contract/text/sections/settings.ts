import type { Section } from '../section.ts'

/** The settings dialog and its pages. */
export const section = {
  'settings.general': ['通用', 'General'],
  'settings.models': ['模型', 'Models'],
  'settings.permissions': ['权限', 'Permissions'],
  'settings.computer': ['操作电脑', 'Computer use'],
  'settings.routines': ['例程与后台', 'Routines and background'],
  'settings.remote': ['远程设备', 'Remote devices'],
  'settings.browser': ['浏览器', 'Browser'],

  'settings.languageTheme': ['语言与外观', 'Language and appearance'],
  'language.label': ['语言', 'Language'],
  'language.note': ['菜单、按钮和提示使用的语言', 'For menus, buttons and messages'],
  'language.system': ['跟随系统', 'System'],
  'language.zh': ['中文', '中文'],
  'language.en': ['English', 'English'],
  'theme.label': ['外观', 'Appearance'],
  'settings.themeNote': ['“跟随系统”会随系统在浅色和深色之间切换', 'System follows your computer’s light and dark mode'],
  'theme.system': ['跟随系统', 'System'],
  'theme.light': ['浅色', 'Light'],
  'theme.dark': ['深色', 'Dark'],

  'settings.data': ['数据', 'Data'],
  'settings.dataLocation': ['数据文件夹', 'Data folder'],
  'settings.dataLocationNote': ['你的对话和设置都保存在这台电脑上', 'Your conversations and settings stay on this computer'],
  'settings.openDataDir.darwin': ['在访达中显示', 'Show in Finder'],
  'settings.openDataDir.win32': ['打开文件夹', 'Open folder'],
  'settings.openDataDir.linux': ['打开文件夹', 'Open folder'],
  'settings.openDataDirError': ['无法打开数据文件夹。', 'The data folder could not be opened.'],
  'startup.clear': ['清除启动画面', 'Clear the start-up view'],
  'startup.clearNote': [
    '启动时会先显示上次的对话。清除后，下次启动不再显示。',
    'Vesk Bot opens with your last conversation on the screen. Clear it, and the next start shows none of it.',
  ],
  'startup.clearAction': ['清除', 'Clear'],
  'startup.cleared': ['启动画面已清除', 'The start-up view was cleared'],
  'startup.clearFailed': ['无法清除启动画面，请再试一次。', 'The start-up view could not be cleared. Try again.'],
} as const satisfies Section
