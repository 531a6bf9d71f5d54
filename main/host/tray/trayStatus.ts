/*
 * Turns the service's lifecycle and the brain's phase into the words of the tray's status line,
 * and decides from the same state whether settings can be changed. trayStatusKeys picks the text
 * keys, and trayStatusLine translates them and adds the number of running tasks. A separate rule
 * tells whether the icon is shown at all.
 */
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'
import type { IndependentBackgroundState } from '#contract/wire/ownerState.ts'

export type TrayBackground = Pick<IndependentBackgroundState, 'lifecycle' | 'brainPhase'>

/** The words for the service's state, and for its fault if it has one. */
export function trayStatusKeys(background: TrayBackground | undefined): { status: TextKey; reason?: TextKey } {
  switch (background?.lifecycle) {
    // No state yet reads the same as a service that is starting.
    case undefined:
    case 'starting':
      return { status: 'tray.state.starting' }
    case 'stopping':
      return { status: 'tray.state.stopping' }
    case 'stopped':
      return { status: 'tray.state.stopped' }
    case 'failed':
      return { status: 'tray.state.error', reason: 'tray.error.failed' }
    case 'unsupported':
      return { status: 'tray.state.error', reason: 'tray.error.unsupported' }
    case 'ready':
      // The phase counts only once the service is ready. A ready service can thus still read as an
      // error, or as starting while its brain wakes.
      if (background?.brainPhase === 'unavailable') return { status: 'tray.state.error', reason: 'tray.error.unavailable' }
      return { status: background?.brainPhase === 'waking' ? 'tray.state.starting' : 'tray.state.running' }
  }
}

export function trayStatusLine(background: TrayBackground | undefined, activeRuns: number, t: Translator): string {
  const { status, reason } = trayStatusKeys(background)
  // The reason is itself translated first and then placed in the sentence for the state.
  const state = t(status, reason && { reason: t(reason) })
  if (activeRuns === 0) return t('tray.status', { state })
  return activeRuns === 1 ? t('tray.statusOneTask', { state }) : t('tray.statusTasks', { state, count: activeRuns })
}

/** Whether the brain can take changes now. */
export function backgroundPreferencesEditable({ lifecycle, brainPhase }: TrayBackground): boolean {
  // A ready service that reports no phase counts as editable.
  return lifecycle === 'ready' && (brainPhase === undefined || brainPhase === 'working' || brainPhase === 'standby')
}

/** Without a window the icon is the only way to the application. */
export function shouldShowOwnerTray(interfaceAttached: boolean, settings: { showTrayIcon: boolean } | undefined): boolean {
  // With a window attached the setting decides, and the icon shows while no settings are known.
  return !interfaceAttached || (settings?.showTrayIcon ?? true)
}
