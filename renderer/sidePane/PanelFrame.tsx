/*
 * Frames a panel: a row with an optional menu and the close button, the header, the tabs and the
 * content. The caller keeps the state, passing the current `tab` and its content and hearing of
 * another choice through `changeTab`. The focus moves into the panel when it appears and back when
 * it goes.
 */
import type { KeyboardEvent, ReactNode } from 'react'

import { CloseButton } from '../kit/CloseButton.tsx'
import { accentTone } from '../kit/pageTone.ts'
import { Tabs } from '../kit/Tabs.tsx'
import { useT } from '../kit/texts.ts'
import type { AvatarColor } from '../kit/tones.ts'
import { leavesPane } from './leavesPane.ts'
import styles from './PanelFrame.module.css'
import { useFocusInside } from './useFocusInside.ts'

export interface PanelFrameProps<Tab extends string> {
  id: string
  label: string
  tone: AvatarColor
  close: () => void
  /** What can be done with the Bot or the group as a whole. */
  menu?: ReactNode
  /** Who it is. */
  header: ReactNode
  /**
   * A single tab gets no tab bar, but its label still names the content for screen readers.
   */
  tabs: readonly { value: Tab; label: string }[]
  tab: Tab
  changeTab: (tab: Tab) => void
  children: ReactNode
}

/** The panel about a Bot or a group, beside its conversation. */
export function PanelFrame<Tab extends string>({ id, label, tone, close, menu, header, tabs, tab, changeTab, children }: PanelFrameProps<Tab>) {
  const t = useT()
  // Called without a value, so changing the tab doesn't move the focus.
  const root = useFocusInside()
  const pressKey = (event: KeyboardEvent): void => {
    if (!leavesPane(event)) return
    // Keeps handlers further out from acting on the same Escape.
    event.preventDefault()
    event.stopPropagation()
    close()
  }
  return (
    <aside ref={root} id={id} aria-label={label} className={styles['panel']} style={accentTone(tone)} onKeyDown={pressKey}>
      <div className={styles['top']}>
        {menu}
        <CloseButton label={t('panel.close')} onClick={close} />
      </div>
      <header className={styles['who']}>{header}</header>
      {tabs.length > 1 && <Tabs label={label} tabs={tabs} value={tab} onValueChange={changeTab} className={styles['tabs']} />}
      <div role="tabpanel" aria-label={tabs.find(({ value }) => value === tab)?.label} className={styles['content']}>{children}</div>
    </aside>
  )
}
