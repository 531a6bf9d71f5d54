/*
 * Turns the updater's state into a status line, an optional detail, release notes and the buttons
 * that fit the phase. The same view serves the panel and the corner notice, and place makes the
 * small differences between them. Buttons send actions through useUpdates and do not change the
 * state here; the view changes when a new state is passed in. Opening the download page is an
 * action of its own, with its own busy flag and error.
 */
import type { ReactNode } from 'react'

import type { DesktopUpdateState } from '#contract/desktop/updates.ts'
import type { Translator } from '#contract/text/translator.ts'

import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { StatusDot, type StatusDotProps } from '../kit/StatusDot.tsx'
import { useT } from '../kit/texts.ts'
import { UpdateNotes } from './UpdateNotes.tsx'
import styles from './updates.module.css'
import { useUpdates } from './updates.ts'

type Phase = DesktopUpdateState['phase']

/**
 * Typed by Phase, so a phase added to the contract must get a dot here before this compiles.
 */
export const phaseDot: Readonly<Record<Phase, StatusDotProps['state']>> = {
  idle: 'running',
  checking: 'running',
  current: 'done',
  available: 'waiting',
  downloading: 'running',
  downloaded: 'done',
  installing: 'running',
  error: 'failed',
}

export interface UpdateStatusProps {
  state: DesktopUpdateState
  /**
   * The notice words an available update differently and lets the person put off an available
   * update or an error.
   */
  place: 'panel' | 'notice'
}

/** What the updater does now, and what the person can do about it. */
export function UpdateStatus({ state, place }: UpdateStatusProps) {
  const t = useT()
  const { openDownload } = useUpdates()
  const link = useAction()
  // Percent may be missing when a download starts; the bar then stands at 0.
  const { phase, percent = 0, notes } = state
  const text = message(state, place, t)
  const detail = detailOf(state, t)
  // Notes stay in view from the offer until the restart, and are left out once installing begins
  // or an error shows.
  const hasNotes = phase === 'available' || phase === 'downloading' || phase === 'downloaded'
  return (
    <div data-place={place} className={styles['status']}>
      <p role="status" className={styles['line']}>
        <StatusDot state={phaseDot[phase]} />
        {text}
      </p>
      {phase === 'downloading' && <progress aria-label={text} max={100} value={percent} className={styles['progress']} />}
      {detail && <p className={styles['detail']}>{detail}</p>}
      {hasNotes && notes && <UpdateNotes notes={notes} />}
      {link.error && <p role="alert" className={styles['alert']}>{t(link.error)}</p>}
      <Actions
        state={state}
        place={place}
        download={
          <Button
            variant={state.installable ? 'secondary' : 'primary'}
            disabled={link.busy}
            onClick={() => void link.run(openDownload, () => 'workspace.failed')}
          >
            {t('appMenu.download')}
          </Button>
        }
      />
    </div>
  )
}

/**
 * The defaults fill gaps in the state: an error phase without a kind reads as a network error.
 */
function message({ phase, version = '', percent = 0, error = 'network' }: DesktopUpdateState, place: UpdateStatusProps['place'], t: Translator): string {
  switch (phase) {
    // Idle reads as checking, just as it shares the running dot.
    case 'idle':
    case 'checking': return t('appMenu.checking')
    case 'available': return t(place === 'notice' ? 'appMenu.update.noticeTitle' : 'appMenu.update.available', { version })
    case 'downloading': return t('appMenu.update.downloading', { version, percent })
    case 'error': return t(`appMenu.update.error.${error}`)
    // Left for current, downloaded and installing, whose text keys end in the phase's own name. A
    // new phase would land here too and need such a key.
    default: return t(`appMenu.update.${phase}`)
  }
}

function detailOf({ phase, reason, error }: DesktopUpdateState, t: Translator): string | undefined {
  if (phase === 'available' && reason) return t(`appMenu.update.reason.${reason}`)
  // An error in this phase means that the update is still there but installing it did not work, so
  // that text takes the place of the restart hint.
  if (phase === 'downloaded') return t(error ? 'appMenu.update.error.install' : 'appMenu.update.restartHint')
  return undefined
}

/**
 * Picks the buttons for the phase. The download link comes in ready made, as it belongs to the
 * parent's link action; it stands in for updating when the app can't install by itself, and for a
 * retry when installing failed. After a failed download retry downloads again, and after other
 * errors it checks anew.
 */
function Actions({ state: { phase, installable, error }, place, download }: UpdateStatusProps & { download: ReactNode }) {
  const t = useT()
  const { run, check } = useUpdates()
  const later = <Button variant="ghost" onClick={() => void run('dismiss')}>{t('appMenu.update.later')}</Button>
  // False in the panel, which renders nothing. A downloaded update offers later in both places.
  const postpone = place === 'notice' && later
  const actions: Partial<Record<Phase, ReactNode>> = {
    available: (
      <>
        {installable ? <Button onClick={() => void run('download')}>{t('appMenu.update.update')}</Button> : download}
        {postpone}
      </>
    ),
    downloading: <Button variant="secondary" onClick={() => void run('cancel')}>{t('appMenu.update.cancel')}</Button>,
    downloaded: (
      <>
        <Button onClick={() => void run('install')}>{t('appMenu.update.restart')}</Button>
        {later}
      </>
    ),
    error: (
      <>
        {error === 'install' ? download : (
          <Button variant="secondary" onClick={() => void (error === 'download' ? run('download') : check())}>{t('common.retry')}</Button>
        )}
        {postpone}
      </>
    ),
  }
  // Phases without an entry, such as checking or installing, get no row of buttons at all.
  return phase in actions && <div className={styles['actions']}>{actions[phase]}</div>
}
