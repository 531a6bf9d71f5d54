import type { TextKey } from '#contract/text/dictionary.ts'
import type { Language } from '#contract/text/language.ts'
import { createTranslator } from '#contract/text/translator.ts'
import type { ShellNotifications } from '#platform/shell/api.ts'

/** The window has gone for the first time and the service goes on. On macOS everybody expects that. */
export const notifyBackground = (notifications: ShellNotifications, language: Language, platform: NodeJS.Platform): boolean =>
  platform !== 'darwin' && notify(notifications, language, 'tray.backgroundTitle', 'tray.backgroundBody')

/** From now on the service starts at login, which nobody has asked for. */
export const notifyLoginDefault = (notifications: ShellNotifications, language: Language): boolean =>
  notify(notifications, language, 'background.loginDefaultTitle', 'background.loginDefaultBody')

export const notifyKeyringRestart = (notifications: ShellNotifications, language: Language): boolean =>
  notify(notifications, language, 'tray.keyringRestartTitle', 'tray.keyringRestartBody')

/** False when the system shows no notifications. */
function notify(notifications: ShellNotifications, language: Language, title: TextKey, body: TextKey): boolean {
  if (!notifications.supported) return false
  const t = createTranslator(language)
  notifications.show({ title: t(title), body: t(body) })
  return true
}
