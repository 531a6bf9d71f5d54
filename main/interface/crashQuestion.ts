import type { Language } from '#contract/text/language.ts'
import { createTranslator } from '#contract/text/translator.ts'
import type { Shell, ShellWindow } from '#platform/shell/api.ts'

/** Leaves it to the person whether a window whose page keeps crashing is tried again. Quits when it isn't, or nobody can be asked. */
export async function askAfterCrashes({ app, dialogs }: Shell, window: ShellWindow, language: Language): Promise<boolean> {
  const t = createTranslator(language)
  // What it shows now is Chromium's own complaint.
  window.hide()
  const choice = await dialogs
    .message({
      title: app.name,
      message: t('background.windowCrashes'),
      kind: 'error',
      buttons: [t('background.startupRetry'), t('background.startupQuit')],
      defaultId: 0,
      cancelId: 1,
    })
    .catch(() => 1)
  if (choice === 0) return true
  app.quit()
  return false
}
