/*
 * Fills the folder panel with one of three views: the folder browser of a paired computer, the
 * short list for a draft, or the chosen and recent folders with the ways to change them. Most
 * entries hand their model action to `act`, which closes the panel first. Entries for a paired
 * computer call `browse` instead, which keeps the panel open and switches the view; the path
 * picked there then goes through `act` as well. While the model is locked, the entries are
 * disabled and a note says why.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'

import { MAX_READONLY_FOLDERS, MAX_WRITABLE_FOLDERS } from '#contract/topics/folders.ts'

import { IconTile } from '../kit/IconTile.tsx'
import { useT } from '../kit/texts.ts'
import styles from './FolderPicker.module.css'
import { FolderPickerRow } from './FolderPickerRow.tsx'
import { type FolderEntry, type FolderModel, type FolderTarget, isLocked } from './model.ts'
import { PanelEntry } from './PanelEntry.tsx'
import { RunnerFolderBrowser } from './RunnerFolderBrowser.tsx'

/** The folders that a new topic would have if none were chosen for it. */
export interface InheritedFolders {
  name: string
  /**
   * While true, this entry is the one marked as chosen, and the home entry is not, even if home is
   * the primary folder.
   */
  active: boolean
  select: () => void
}

interface PanelProps {
  model: FolderModel
  /** Closes the panel before the action. */
  act: (action: () => void) => void
}

/**
 * Opens the browser on a computer and remembers what the picked folder is meant for.
 */
type Browse = (runner: string, target: FolderTarget) => void

export function FolderPickerPanel({
  model,
  act,
  draft,
  inherit,
  heading,
  footer,
}: PanelProps & { draft: boolean; inherit: InheritedFolders | undefined; heading: string; footer: ReactNode }) {
  const t = useT()
  // Undefined shows the lists. Going back sets it to undefined again, so the next visit starts
  // from the entry that is clicked.
  const [browsing, setBrowsing] = useState<{ runner: string; target: FolderTarget }>()
  const { busy, runners, browseRunner, pickRunner } = model
  // Covers both being busy and a choice under way; the note tells the two apart by `busy`.
  const locked = isLocked(model)
  const browse: Browse = (runner, target) => setBrowsing({ runner, target })

  // What had the focus is gone with the view that it led away from.
  const root = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Removing the focused button leaves the focus on the body, out of reach of the panel's keys.
    // It then goes to the first enabled button of the new view; a focus that is still somewhere
    // else is left alone. If the lock has disabled every button, nothing is focused.
    if (document.activeElement === document.body) root.current?.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true })
  }, [browsing])

  return (
    <div ref={root}>
      {locked && <p role="status" className={styles['note']}>{t(busy ? 'folders.busy' : 'folders.picking')}</p>}
      {browsing && browseRunner && runners ? (
        <RunnerFolderBrowser
          runners={runners}
          runner={browsing.runner}
          fixed={browsing.target === 'readonly'}
          browse={browseRunner}
          locked={locked}
          onBack={() => setBrowsing(undefined)}
          onPick={(runner, path) => act(() => pickRunner?.(runner, path, browsing.target))}
        />
      ) : draft ? (
        <DraftEntries model={model} act={act} inherit={inherit} browse={browse} />
      ) : (
        <>
          <h2 className={styles['heading']}>{heading}</h2>
          <ChosenFolders model={model} act={act} />
          <RecentFolders model={model} act={act} />
          <Changes model={model} act={act} browse={browse} />
          {footer}
          <p className={styles['note']}>{t(model.writable ? 'folders.writableBoundary' : 'folders.boundary')}</p>
        </>
      )}
    </div>
  )
}

/**
 * The entries for a topic that has not begun. They use the target 'only' and `setOnly`, where the
 * full panel speaks of 'primary' and `setPrimary`.
 */
function DraftEntries({ model, act, inherit, browse }: PanelProps & { inherit: InheritedFolders | undefined; browse: Browse }) {
  const t = useT()
  const locked = isLocked(model)
  const { primary, readonly, writable = [] } = model
  // Home is marked only when it stands alone: with one read-only folder beside it, the mark is
  // gone.
  const isHome = !inherit?.active && primary.id === 'home' && readonly.length + writable.length === 0
  return (
    <div className={styles['group']}>
      {inherit && (
        <PanelEntry
          icon="folder"
          tone="amber"
          label={t('folders.inherit', { name: inherit.name })}
          checked={inherit.active}
          disabled={locked}
          onClick={() => act(inherit.select)}
        />
      )}
      <PanelEntry icon="search" label={t('folders.pickOther')} disabled={locked} onClick={() => act(() => model.pick('only'))} />
      <RunnerEntry model={model} target="only" browse={browse} />
      <PanelEntry icon="plus" label={t('folders.create')} disabled={locked} onClick={() => act(() => model.pick('only', true))} />
      <PanelEntry icon="home" label={t('folders.useHome')} checked={isHome} disabled={locked} onClick={() => act(() => model.setOnly('home'))} />
    </div>
  )
}

/**
 * The two subheadings appear together, and only if the model has a writable list and there are
 * read-only folders to set apart from it. Otherwise the rows speak for themselves.
 */
function ChosenFolders({ model, act }: PanelProps) {
  const t = useT()
  const { primary, readonly, writable } = model
  // Gives the three roles the same row, keyed by the folder's id, so an id may occur just once
  // within a list.
  const row = (folder: FolderEntry, role: 'primary' | 'writable' | 'readonly') => (
    <FolderPickerRow key={folder.id} folder={folder} role={role} model={model} locked={isLocked(model)} act={act} />
  )
  return (
    <>
      {writable && readonly.length > 0 && <h3 className={styles['subheading']}>{t('folders.writableFolders')}</h3>}
      <ul>
        {row(primary, 'primary')}
        {writable?.map((folder) => row(folder, 'writable'))}
      </ul>
      {writable && readonly.length > 0 && <h3 className={styles['subheading']}>{t('folders.readonlyFolders')}</h3>}
      {readonly.length > 0 && <ul>{readonly.map((folder) => row(folder, 'readonly'))}</ul>}
    </>
  )
}

function RecentFolders({ model, act }: PanelProps) {
  const t = useT()
  const locked = isLocked(model)
  // A full list blocks adding a recent folder as read-only, but not making it the primary one.
  const isFull = model.readonly.length >= MAX_READONLY_FOLDERS
  if (model.recent.length === 0) return null
  return (
    <>
      <h3 className={styles['subheading']}>{t('folders.recent')}</h3>
      <ul>
        {model.recent.map(({ id, name, path }) => (
          <li key={id} className={styles['recent']}>
            <button
              type="button"
              title={path}
              aria-label={[t('folders.useRecent', { name }), path].filter(Boolean).join(' ')}
              disabled={locked}
              className={styles['entry']}
              onClick={() => act(() => model.setPrimary(id))}
            >
              <IconTile icon="folder" tone="neutral" />
              <span className={styles['label']}>
                {name}
                {path && <small className={styles['path']}>{path}</small>}
              </span>
            </button>
            <button
              type="button"
              aria-label={t('folders.addRecentReadonly', { name })}
              disabled={locked || isFull}
              className={styles['aside']}
              onClick={() => act(() => model.setReadonly(id))}
            >
              {t('folders.asReadonly')}
            </button>
          </li>
        ))}
      </ul>
    </>
  )
}

function Changes({ model, act, browse }: PanelProps & { browse: Browse }) {
  const t = useT()
  const locked = isLocked(model)
  // Without a list of computers `runners` is empty, so a folder on a paired computer counts as out
  // of reach below.
  const { primary, readonly, writable, pickWritable, homeLabel = 'folders.home', runners = [], browseRunner, pickRunner } = model
  // An undefined list means that the model has no writable folders at all, which is not the same
  // as an empty list that can still grow.
  const isWritableFull = writable !== undefined && writable.length >= MAX_WRITABLE_FOLDERS
  // All folders are on one computer.
  const runnerId = browseRunner && pickRunner && primary.location?.startsWith('runner:') ? primary.location : undefined
  // Local folders are always reachable. For a folder on a paired computer, that very computer must
  // be in the list and online; another one being online does not help. If it is not, the read-only
  // entry is disabled.
  const isReachable = runnerId === undefined || runners.some(({ id, online }) => id === runnerId && online)
  return (
    <>
      <div className={styles['group']}>
        <PanelEntry initial icon="search" label={t('folders.pickOther')} disabled={locked} onClick={() => act(() => model.pick('primary'))} />
        <RunnerEntry model={model} target="primary" browse={browse} />
        <PanelEntry icon="plus" label={t('folders.create')} disabled={locked} onClick={() => act(() => model.pick('primary', true))} />
        {writable && (
          <PanelEntry
            icon="plus"
            label={t('folders.addWritable')}
            disabled={locked || !pickWritable || isWritableFull}
            onClick={() => act(() => pickWritable?.())}
          />
        )}
        <PanelEntry
          icon="link"
          label={t('folders.addReadonly')}
          disabled={locked || readonly.length >= MAX_READONLY_FOLDERS || !isReachable}
          onClick={() => (runnerId ? browse(runnerId, 'readonly') : act(() => model.pick('readonly')))}
        />
        {primary.id !== 'home' && (
          <PanelEntry
            icon="home"
            label={t(homeLabel === 'folders.home' ? 'folders.useHome' : homeLabel)}
            disabled={locked}
            onClick={() => act(() => model.setPrimary('home'))}
          />
        )}
      </div>
      {writable && !pickWritable && <p className={styles['note']}>{t('folders.writableUnsupported')}</p>}
      {isWritableFull && <p className={styles['note']}>{t('folders.writableFull')}</p>}
    </>
  )
}

/** Leads to the folders of a paired computer, where there is one. */
function RunnerEntry({ model, target, browse }: { model: FolderModel; target: FolderTarget; browse: Browse }) {
  // Used by the draft view and the full one, which differ only in the target they pass.
  const t = useT()
  const { primary, runners = [], browseRunner, pickRunner } = model
  const [only, ...others] = runners
  // Browsing needs the list, a way to read folders and a way to hand over the pick; if one is
  // absent, the entry is left out rather than disabled.
  if (!only || !browseRunner || !pickRunner) return null
  const online = runners.filter((runner) => runner.online)
  // Prefers the computer that holds the primary folder, so that browsing starts there, and falls
  // back to the first one online. It is undefined if none is online, and the entry is then shown
  // but disabled.
  const start = online.find(({ id }) => id === primary.location) ?? online[0]
  // The wording counts paired computers, not those online: with two paired and one online the
  // general label is used, and with a single one its name.
  const label = !start
    ? t('remote.runner.pickOffline')
    : others.length > 0 ? t('remote.runner.pick') : t('remote.runner.pickOn', { name: only.name })
  return <PanelEntry icon="terminal" label={label} disabled={isLocked(model) || !start} onClick={() => start && browse(start.id, target)} />
}
