import type { KeyboardEvent, ReactNode } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { IconButton } from '../kit/Button.tsx'
import { CloseButton } from '../kit/CloseButton.tsx'
import { Icon, type IconName } from '../kit/Icon.tsx'
import { IconTile, type TileTone } from '../kit/IconTile.tsx'
import { useT } from '../kit/texts.ts'
import { leavesPane } from './leavesPane.ts'
import styles from './SidePane.module.css'
import { useFocusInside } from './useFocusInside.ts'
import type { SidePaneHandle, SidePaneTab } from './useSidePane.ts'

/** What a screen shows in one tab; without content the tab says that it is empty. */
export interface SidePaneSlot {
  id: SidePaneTab
  content?: ReactNode
  /** In place of the tab's own name. */
  title?: string | undefined
}

export interface SidePaneProps {
  pane: SidePaneHandle
  slots: readonly SidePaneSlot[]
}

const tabs: Record<SidePaneTab, { label: TextKey; icon: IconName; tone: TileTone }> = {
  tasks: { label: 'agentWork.tasks', icon: 'plan', tone: 'amber' },
  changes: { label: 'sidePane.changes', icon: 'edit', tone: 'green' },
  browser: { label: 'sidePane.browser', icon: 'globe', tone: 'blue' },
  preview: { label: 'preview.title', icon: 'file', tone: 'violet' },
}

/** Stands beside a conversation, with one of its tabs. */
export function SidePane({ pane, slots }: SidePaneProps) {
  const t = useT()
  const root = useFocusInside(pane.tab)
  const slot = slots.find(({ id }) => id === pane.tab)
  const title = slot?.title ?? t(tabs[pane.tab].label)
  // The browser has a bar of its own, and leaves the full screen before it closes.
  const hasOwnHeader = pane.tab === 'browser' && !!slot?.content

  const pressKey = (event: KeyboardEvent): void => {
    if (!leavesPane(event) || hasOwnHeader) return
    event.preventDefault()
    event.stopPropagation()
    pane.close()
  }
  return (
    <aside ref={root} aria-label={title} data-wide={pane.wide} className={styles['pane']} onKeyDown={pressKey}>
      {!hasOwnHeader && (
        <header className={styles['header']}>
          <h2 title={slot?.title}>{title}</h2>
          <IconButton
            variant="ghost"
            label={t(pane.wide ? 'sidePane.narrow' : 'sidePane.wide')}
            title={t(pane.wide ? 'sidePane.narrowTitle' : 'sidePane.wideTitle')}
            aria-pressed={pane.wide}
            onClick={pane.toggleWide}
          >
            <Icon name={pane.wide ? 'shrink' : 'expand'} size={16} />
          </IconButton>
          <CloseButton label={t('sidePane.close')} onClick={pane.close} />
        </header>
      )}
      {slot?.content ?? <EmptyTab tab={pane.tab} />}
    </aside>
  )
}

/** Says what a tab will show once there is something. */
export function EmptyTab({ tab }: { tab: SidePaneTab }) {
  const t = useT()
  const { icon, tone } = tabs[tab]
  return (
    <div role="status" className={styles['empty']}>
      <IconTile icon={icon} tone={tone} size="lg" />
      <strong>{t(`sidePane.emptyTitle.${tab}`)}</strong>
      <p>{t(`sidePane.empty.${tab}`)}</p>
    </div>
  )
}
