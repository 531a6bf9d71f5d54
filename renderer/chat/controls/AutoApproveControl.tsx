/*
 * Shows a badge while automatic approval is on, and a menu to switch it or to archive the topic.
 * Turning it off happens directly, whereas turning it on goes through a dialog that receives the
 * same setter. Errors from switching and from archiving share one place beside the menu button,
 * which also names them as its description.
 */
import { useId, useState } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { useAction } from '../../common/useAction.ts'
import { isolationReasonText } from '../../common/isolationReasonText.ts'
import { IconButton } from '../../kit/Button.tsx'
import { CloseButton } from '../../kit/CloseButton.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { ContextMenu, MenuItem } from '../../kit/menu/ContextMenu.tsx'
import { useT } from '../../kit/texts.ts'
import { AutoApproveDialog } from './AutoApproveDialog.tsx'
import styles from './AutoApproveControl.module.css'
import { useAutoApproval } from './useAutoApproval.ts'

export interface AutoApproveControlProps {
  conversationId: string
  /**
   * Only passed on to the dialog, which then adds a paragraph for groups.
   */
  isGroup?: boolean
  /** Puts the topic away, where that can be done. */
  onArchive?: (() => void) | undefined
  /**
   * Disables the menu's archive entry while the owner is at work on it.
   */
  isArchiving?: boolean
  archiveError?: TextKey | undefined
}

/**
 * The menu's x is reckoned from this width before the menu has been drawn.
 */
const MENU_WIDTH = 260

/** Says when a conversation's Bots go ahead without asking, and opens what else can be done with its topic. */
export function AutoApproveControl({ conversationId, isGroup = false, onArchive, isArchiving = false, archiveError }: AutoApproveControlProps) {
  const t = useT()
  const errorId = useId()
  // Without a state the badge and the switch are left out, while archiving can still be offered.
  const { state, set } = useAutoApproval(conversationId)
  const { busy, error: switchError, run } = useAction()
  // An error from switching hides one from archiving, since there is room for one text.
  const error = switchError ?? archiveError
  const [menu, setMenu] = useState<{ opener: HTMLElement; x: number; y: number }>()
  const [isAsking, setAsking] = useState(false)
  // Stands below the hooks, which have to run in the same order in each render. With neither a
  // state nor a way to archive, the menu would be empty.
  if (!state && !onArchive) return null

  const turnOff = (): void => void run((signal) => set(false, signal), () => 'yolo.failed')
  // Wraps a menu action so that the menu is closed first; the dialog, for one, then does not open
  // with the menu still there.
  const closed = (act: () => void) => (): void => {
    setMenu(undefined)
    act()
  }
  return (
    <>
      {state?.enabled && (
        <span className={styles['badge']} title={isolationReasonText(state.isolation.reason, t, state.isolation.windowsYoloConsent) || t('yolo.badgeHint')}>
          <Icon name="bolt" size={14} />
          {t('yolo.badge')}
          <CloseButton label={t('yolo.turnOff')} disabled={busy} onClick={turnOff} />
        </span>
      )}
      <IconButton
        variant="ghost"
        label={t('yolo.menu')}
        title={t('yolo.menu')}
        aria-haspopup="menu"
        aria-expanded={menu !== undefined}
        aria-describedby={error && errorId}
        onClick={({ currentTarget: opener }) => {
          const { right, bottom } = opener.getBoundingClientRect()
          // Aligns the menu's right edge with the button's: for a button ending at 900 and 40, it
          // opens at x 640 and y 46. A click while the menu is open closes it.
          setMenu(menu ? undefined : { opener, x: right - MENU_WIDTH, y: bottom + 6 })
        }}
      >
        <Icon name="more" />
      </IconButton>
      {error && <span id={errorId} role="alert" className={styles['error']}>{t(error)}</span>}
      {menu && (
        <ContextMenu label={t('yolo.menu')} {...menu} close={() => setMenu(undefined)}>
          {state && (
            <MenuItem icon="bolt" disabled={busy} onClick={closed(() => (state.enabled ? turnOff() : setAsking(true)))}>
              {t(state.enabled ? 'yolo.turnOff' : 'yolo.menuItem')}
            </MenuItem>
          )}
          {onArchive && <MenuItem icon="archive" disabled={isArchiving} onClick={closed(onArchive)}>{t('topic.archive')}</MenuItem>}
        </ContextMenu>
      )}
      {isAsking && <AutoApproveDialog conversationId={conversationId} isGroup={isGroup} close={() => setAsking(false)} enable={set} />}
    </>
  )
}
