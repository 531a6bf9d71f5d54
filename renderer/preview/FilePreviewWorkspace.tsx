/*
 * Shows the open files as a row of tabs, with a list to pick from once there are two, and the
 * selected file below. The store owns which files are open and which is active; the rest is worked
 * out from it at each render. Clicks and keys change the store first, and where the focus has to
 * follow, it moves one frame later. The pane is keyed by file, so another tab mounts a new one.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react'

import { useStore } from '../base/stores/store.ts'
import { Combobox } from '../kit/combobox/Combobox.tsx'
import { useComboboxText } from '../kit/combobox/useComboboxText.ts'
import { Icon } from '../kit/Icon.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { nameWhenCut } from '../kit/nameWhenCut.ts'
import { useT } from '../kit/texts.ts'
import { FilePreviewPane } from './FilePreviewPane.tsx'
import styles from './FilePreviewWorkspace.module.css'
import { fileTone } from './fileTone.ts'
import type { OpenFiles } from './openFiles.ts'

const PANEL_ID = 'file-preview-panel'
/**
 * Ids go by position and shift when a file closes. That holds together because the tabs, the
 * tablist and the panel all take them from the same render.
 */
const tabId = (index: number): string => `file-tab-${index}`

/** The files that are open beside a conversation, and the one of them that is shown. */
export function FilePreviewWorkspace({ files }: { files: OpenFiles }) {
  const t = useT()
  const texts = useComboboxText()
  // Where each is scrolled to is nothing to this row.
  const keys = useStore(files, (state) => state.files.map(({ key }) => key))
  const active = useStore(files, (state) => state.active)
  // Runs parallel to keys, index by index. A file that has gone from the store in the meantime
  // gets an empty name.
  const names = keys.map((key) => files.find(key)?.name ?? '')
  // An active key that is not in the row gives -1, which becomes the first tab. Without files
  // there is no key at 0 either, and the panel stays empty.
  const selected = Math.max(0, keys.indexOf(active))
  const shown = keys[selected]
  const strip = useRef<HTMLDivElement>(null)
  // The frame that is still to move the focus, cancelled on unmounting.
  const focusing = useRef(0)
  useEffect(() => () => cancelAnimationFrame(focusing.current), [])

  // Waits for the next frame so that React can first draw the row as the store now has it. A later
  // call replaces one that is pending, so quick key presses focus only the last tab. Keys are
  // compared as data instead of being put into a selector, where they would need escaping. The
  // focus itself doesn't scroll; scrollIntoView then moves the row no further than needed.
  const focusTab = (key: string | undefined): void => {
    cancelAnimationFrame(focusing.current)
    focusing.current = requestAnimationFrame(() => {
      const tab = [...(strip.current?.querySelectorAll<HTMLElement>('[role=tab]') ?? [])].find(({ dataset }) => dataset['key'] === key)
      tab?.focus({ preventScroll: true })
      tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    })
  }
  const select = (index: number): void => {
    const key = keys[index]
    if (key === undefined) return
    files.activate(key)
    focusTab(key)
  }
  // The next active file is asked of the store itself, as active still holds the value from before
  // the closing.
  const close = (key: string): void => {
    files.close(key)
    focusTab(files.getSnapshot().active)
  }
  // Works from the selected tab and wraps around: of three tabs, ArrowRight on index 2 goes to 0
  // and ArrowLeft on 0 goes to 2. Delete closes the selected file. Other keys return before
  // preventDefault, so Tab, Enter and Space keep their usual effect.
  const pressKey = (event: KeyboardEvent): void => {
    const last = keys.length - 1
    const targets: Partial<Record<string, number>> = {
      ArrowRight: selected === last ? 0 : selected + 1, ArrowLeft: selected === 0 ? last : selected - 1, Home: 0, End: last,
    }
    const target = targets[event.key]
    if (target === undefined && event.key !== 'Delete') return
    event.preventDefault()
    if (target !== undefined) select(target)
    else if (shown !== undefined) close(shown)
  }
  return (
    <>
      <div className={styles['bar']}>
        {/* What closes a file stands beside its tab, and a list of tabs holds nothing else. */}
        <div role="tablist" aria-label={t('preview.files')} aria-owns={keys.map((_, index) => tabId(index)).join(' ')} />
        <div ref={strip} className={styles['strip']}>
          {keys.map((key, index) => {
            const name = names[index] ?? ''
            const closing = t('preview.closeFile', { name })
            // Only the selected tab can be reached with the Tab key, and the arrows lead to the
            // others. It alone names the panel, which holds no other file.
            return (
              <div key={key} data-selected={index === selected || undefined} className={styles['file']}>
                <button
                  type="button"
                  role="tab"
                  id={tabId(index)}
                  data-key={key}
                  aria-selected={index === selected}
                  aria-controls={index === selected ? PANEL_ID : undefined}
                  tabIndex={index === selected ? 0 : -1}
                  className={styles['tab']}
                  onClick={() => files.activate(key)}
                  onKeyDown={pressKey}
                >
                  <IconTile icon="file" tone={fileTone(name)} size="sm" />
                  <span className={styles['name']} onPointerEnter={nameWhenCut}>{name}</span>
                </button>
                <button type="button" aria-label={closing} title={closing} className={styles['close']} onClick={() => close(key)}>
                  <Icon name="close" size={12} />
                </button>
              </div>
            )
          })}
        </div>
        {keys.length > 1 && (
          <div title={t('preview.capacity')}>
            <Combobox
              {...texts}
              hideLabel
              variant="pill"
              triggerIcon="chevron"
              label={t('preview.files')}
              placeholder={t('preview.files')}
              options={keys.map((key, index) => ({ value: key, label: names[index] ?? '', leading: <IconTile icon="file" tone={fileTone(names[index] ?? '')} size="sm" /> }))}
              value={shown ?? ''}
              onValueChange={files.activate}
            />
          </div>
        )}
      </div>
      <div role="tabpanel" id={PANEL_ID} aria-labelledby={tabId(selected)} className={styles['panel']}>
        {shown !== undefined && <FilePreviewPane key={shown} files={files} fileKey={shown} />}
      </div>
    </>
  )
}
