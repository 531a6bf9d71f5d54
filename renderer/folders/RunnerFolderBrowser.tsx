/*
 * Shows one level of folders on a chosen computer and lets the person move up, down or to another
 * computer before picking the folder they are in. `useRunnerLevel` does the reading and reports
 * the level, its loading state and any error. Clicking a folder only opens it; the choice is made
 * by the last button, which hands the runner and the path of the current level to `onPick`. The
 * chosen runner is state of this component, and changing it starts a new walk.
 */
import { useEffect, useRef, useState } from 'react'

import { Icon } from '../kit/Icon.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { useT } from '../kit/texts.ts'
import styles from './FolderPicker.module.css'
import type { BrowseRunner, Runner } from './model.ts'
import { PanelEntry } from './PanelEntry.tsx'
import browserStyles from './RunnerFolderBrowser.module.css'
import { useRunnerLevel } from './useRunnerLevel.ts'

export interface RunnerFolderBrowserProps {
  runners: readonly Runner[]
  /** The one to begin with. */
  runner: string
  /** No other one can be chosen. */
  fixed: boolean
  browse: BrowseRunner
  locked: boolean
  /**
   * Gets the runner selected here, which may differ from the one passed in as `runner`.
   */
  onPick: (runner: string, path: string) => void
  onBack: () => void
}

/** Lets the person choose a folder of a paired computer. */
export function RunnerFolderBrowser({ runners, runner: first, fixed, browse, locked, onPick, onBack }: RunnerFolderBrowserProps) {
  const t = useT()
  // The prop is only the starting value; a later change of it does not move the selection.
  const [runner, setRunner] = useState(first)
  const { level, loading, error, open } = useRunnerLevel(runner, browse)
  const root = useRef<HTMLDivElement>(null)
  const name = runners.find(({ id }) => id === runner)?.name ?? t('remote.runner.kind')
  // Stands for the list of drives, whose path is null, and also for the time before a first level
  // has arrived. Neither has a path, so the button that picks this place stays disabled.
  const place = level?.path ?? t('remote.runner.drives')

  // The entry that had the focus is gone with its level.
  useEffect(() => {
    // Focus is moved only when nothing holds it, so a person who has already tabbed elsewhere is
    // not pulled back. While loading, the entries are disabled and could not take it.
    if (loading || (document.activeElement && document.activeElement !== document.body)) return
    // Prefers the first entry of the list, which is the way up where there is one. An empty top
    // level has no entries, so the first button of the panel, the way back, gets the focus and the
    // keyboard still has a place to go on from.
    const first = root.current?.querySelector<HTMLElement>('li button:enabled') ?? root.current?.querySelector('button')
    first?.focus({ preventScroll: true })
  }, [level, loading])

  // During a read the old level stays visible with its entries disabled. An error takes the place
  // of the loading note, and the folders known before it remain usable.
  return (
    <div ref={root} className={styles['group']}>
      <PanelEntry icon="back" label={t('remote.runner.back')} onClick={onBack} />
      <h2 className={styles['heading']}>{t('remote.runner.folder')}</h2>
      {!fixed && runners.length > 1 && (
        <div className={browserStyles['runners']}>
          {runners.map(({ id, name: label, online }) => (
            <button
              key={id}
              type="button"
              aria-pressed={id === runner}
              disabled={!online || locked}
              className={browserStyles['runner']}
              onClick={() => setRunner(id)}
            >
              {online ? label : t('remote.runner.offlineName', { name: label })}
            </button>
          ))}
        </div>
      )}
      <p title={level?.path ?? undefined} className={browserStyles['place']}>{`${name} · ${place}`}</p>
      {error ? <p role="alert" className={styles['alert']}>{t(error)}</p> : loading && <p role="status" className={styles['note']}>{t('remote.runner.reading')}</p>}
      <ul aria-busy={loading}>
        {level && !level.top && (
          <li>
            <button type="button" disabled={loading} className={styles['entry']} onClick={() => open(level.parent)}>
              <IconTile icon="send" tone="neutral" />
              <span className={styles['label']}>{t('remote.runner.up')}</span>
            </button>
          </li>
        )}
        {level?.folders.map(({ name: label, path }) => (
          <li key={path}>
            <button type="button" title={path} disabled={loading} className={styles['entry']} onClick={() => open(path)}>
              <IconTile icon="folder" tone="amber" />
              <span className={styles['label']}>{label}</span>
              <Icon name="chevronRight" size={16} />
            </button>
          </li>
        ))}
      </ul>
      {level && !loading && level.folders.length === 0 && <p className={styles['note']}>{t('remote.runner.noFolders')}</p>}
      {level?.truncated && <p className={styles['note']}>{t('remote.runner.truncated')}</p>}
      <PanelEntry
        icon="check"
        tone="green"
        label={t('remote.runner.useThis', { name: place })}
        disabled={locked || loading || !level?.path}
        onClick={() => level?.path && onPick(runner, level.path)}
      />
    </div>
  )
}
