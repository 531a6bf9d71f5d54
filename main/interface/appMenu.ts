/*
 * Builds the whole application menu in the chosen language and installs it through the shell. Its
 * entries are of two kinds: those that open a view call navigate, while the others carry a role
 * and leave the action to the shell. Language and readiness are read once, so a change in either
 * shows only after another call.
 */
import type { ShellNavigation } from '#contract/app/navigation.ts'
import type { Language } from '#contract/text/language.ts'
import { createTranslator } from '#contract/text/translator.ts'
import type { MenuItem, Shell } from '#platform/shell/api.ts'

export interface AppMenuOptions {
  language: Language
  navigate: (target: ShellNavigation) => void
  /** Adds the developer's menu. */
  dev: boolean
  /** Whether there is a page that can show what the items name. */
  navigationReady: boolean
}

/** Takes the place of any menu installed before. */
export function installAppMenu(shell: Shell, { language, navigate, dev, navigationReady }: AppMenuOptions): void {
  const t = createTranslator(language)
  // Decides the modifier of the settings shortcut and whether the entries for hiding the
  // application are there.
  const mac = process.platform === 'darwin'
  // One object serves in several places, so it must not be changed for one of them.
  const separator: MenuItem = { separator: true }
  // Makes an entry that opens a view. It is disabled while no page can show the view, and the
  // accelerator key is left out entirely when there is none.
  const open = (label: string, view: 'about' | 'updates' | 'settings', accelerator?: string): MenuItem => ({
    label,
    enabled: navigationReady,
    click: () => navigate({ view }),
    ...(accelerator && { accelerator }),
  })
  // The developer's menu comes last and is spread from an empty array when it isn't wanted, so no
  // empty entry remains.
  shell.setMenu([
    {
      label: t('app.name'),
      submenu: [
        open(t('appMenu.about'), 'about'),
        open(t('appMenu.updates'), 'updates'),
        open(`${t('settings.title')}…`, 'settings', mac ? 'Command+,' : 'Control+,'),
        separator,
        ...(mac
          ? [
              { role: 'hide', label: t('nativeMenu.hide') },
              { role: 'hideOthers', label: t('nativeMenu.hideOthers') },
              { role: 'unhide', label: t('nativeMenu.showAll') },
            ]
          : []),
        { role: 'quit', label: t('nativeMenu.quit') },
      ],
    },
    {
      label: t('nativeMenu.edit'),
      submenu: [
        { role: 'undo', label: t('nativeMenu.undo') },
        { role: 'redo', label: t('nativeMenu.redo') },
        separator,
        { role: 'cut', label: t('nativeMenu.cut') },
        { role: 'copy', label: t('nativeMenu.copy') },
        { role: 'paste', label: t('nativeMenu.paste') },
        { role: 'selectAll', label: t('nativeMenu.selectAll') },
      ],
    },
    {
      label: t('nativeMenu.window'),
      submenu: [
        { role: 'minimize', label: t('nativeMenu.minimize') },
        { role: 'zoom', label: t('nativeMenu.zoom') },
        { role: 'close', label: t('nativeMenu.close') },
      ],
    },
    ...(dev ? [{ label: t('nativeMenu.developer'), submenu: [{ role: 'toggleDevTools', label: t('nativeMenu.devTools') }] }] : []),
  ])
}
