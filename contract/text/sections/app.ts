/*
 * Supplies the texts for the app's name, its menus and the "brain" states, each as a Chinese and
 * English pair.
 */
import type { Section } from '../section.ts'

/**
 * The order within a pair matters: mergeTranslations reads index 0 for Chinese and index 1 for
 * English, and two swapped strings would still pass the type check. "as const" keeps the keys as
 * literals, from which TextKey is derived, while "satisfies" checks the pairs without widening
 * them to plain strings.
 */
export const section = {
  'app.name': ['Vesk Bot', 'Vesk Bot'],
  'appMenu.title': ['应用菜单', 'App menu'],
  'appMenu.profile': ['个人头像', 'Your picture'],
  'appMenu.about': ['关于 Vesk Bot', 'About Vesk Bot'],
  'appMenu.updates': ['检查更新', 'Check for updates'],
  'settings.title': ['设置', 'Settings'],

  'brain.starting': ['正在启动', 'Starting'],
  'brain.ready': ['已就绪', 'Ready'],
  'brain.restarting': ['正在重新启动', 'Restarting'],
  'brain.failed': ['启动失败', 'Could not start'],

  'nativeMenu.hide': ['隐藏 Vesk Bot', 'Hide Vesk Bot'],
  'nativeMenu.hideOthers': ['隐藏其他', 'Hide Others'],
  'nativeMenu.showAll': ['全部显示', 'Show All'],
  'nativeMenu.quit': ['退出 Vesk Bot', 'Quit Vesk Bot'],
  'nativeMenu.edit': ['编辑', 'Edit'],
  'nativeMenu.undo': ['撤销', 'Undo'],
  'nativeMenu.redo': ['重做', 'Redo'],
  'nativeMenu.cut': ['剪切', 'Cut'],
  'nativeMenu.copy': ['复制', 'Copy'],
  'nativeMenu.paste': ['粘贴', 'Paste'],
  'nativeMenu.selectAll': ['全选', 'Select All'],
  'nativeMenu.window': ['窗口', 'Window'],
  'nativeMenu.minimize': ['最小化', 'Minimize'],
  'nativeMenu.zoom': ['缩放', 'Zoom'],
  'nativeMenu.close': ['关闭', 'Close'],
  'nativeMenu.developer': ['开发者', 'Developer'],
  'nativeMenu.devTools': ['开发者工具', 'Developer Tools'],
} as const satisfies Section
