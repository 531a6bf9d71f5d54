/*
 * Shows a button that names the current folders and, while open, a floating panel in which they
 * are changed. Whether the panel is open is kept here; the folders and the actions on them come
 * from the model. An action chosen in the panel comes back through `act`, which closes the panel
 * and returns the focus before running it. `placePanel` works out the position from the trigger's
 * box and the window size alone.
 */
import { type ReactNode, useId, useState } from 'react'

import type { Box, Placement, Size } from '../kit/floating/usePlacement.ts'
import { Icon } from '../kit/Icon.tsx'
import { PopupMenuCard } from '../kit/menu/PopupMenuCard.tsx'
import { useT } from '../kit/texts.ts'
import { folderLabel } from './folderLabel.ts'
import styles from './FolderPicker.module.css'
import { FolderPickerPanel, type InheritedFolders } from './FolderPickerPanel.tsx'
import type { FolderModel } from './model.ts'

export interface FolderPickerProps {
  model: FolderModel
  /** Where it stands: in the header of a conversation, under the composer of a new topic, or in a form. */
  variant?: 'subtitle' | 'draft' | 'field'
  /**
   * Takes effect in the 'draft' variant, where it adds an entry of its own.
   */
  inherit?: InheritedFolders | undefined
  disabled?: boolean
  placement?: 'below' | 'above'
  /** Opens the panel whenever it changes to a value that counts as set. */
  openRequest?: unknown
  /**
   * Stands below the entries of the full panel; the draft view leaves it out.
   */
  footer?: ReactNode
  /**
   * Replaces the usual title, both as the panel's label and as its visible heading.
   */
  heading?: string | undefined
}

/** Names the folders that Bots work in, and opens a panel in which they are chosen. */
export function FolderPicker({
  model,
  variant = 'subtitle',
  inherit,
  disabled = false,
  placement = 'below',
  openRequest,
  footer,
  heading,
}: FolderPickerProps) {
  const t = useT()
  const panelId = useId()
  // Kept in state rather than in a ref, because the card needs the element while rendering, and
  // setting it renders again.
  const [trigger, setTrigger] = useState<HTMLButtonElement | null>(null)
  const [wantsOpen, setOpen] = useState(false)
  // Starts with the first request, so a value that is already set on mounting does not open the
  // panel.
  const [answered, setAnswered] = useState(openRequest)
  // Compared while rendering, and noted at once so that the check does not repeat. A change from 0
  // to 1 opens the panel; a change from 1 to 0 is noted but leaves it as it is.
  if (answered !== openRequest) {
    setAnswered(openRequest)
    if (openRequest) setOpen(true)
  }
  // Forgets the wish to be open, so the panel does not spring open when the picker is enabled
  // again.
  if (wantsOpen && disabled) setOpen(false)
  const open = wantsOpen && !disabled
  const label = model.failed ? t('workplaces.unavailable') : folderLabel(model, t)
  const folders = [model.primary, ...(model.writable ?? []), ...model.readonly]

  // For closing by Escape, by the trigger or by a choice, where the focus has to return. When the
  // focus has already moved elsewhere, the card's `onLeave` closes without calling it back.
  const close = (): void => {
    setOpen(false)
    trigger?.focus({ preventScroll: true })
  }
  return (
    <div data-variant={variant} className={styles['picker']}>
      <button
        ref={setTrigger}
        type="button"
        aria-label={t('folders.trigger', { name: label })}
        title={folders.map(({ path, name }) => path ?? name).join('\n')}
        aria-haspopup="dialog"
        aria-expanded={open}
        aria-controls={open ? panelId : undefined}
        disabled={disabled}
        className={styles['trigger']}
        onClick={() => (open ? close() : setOpen(true))}
      >
        <Icon name={model.primary.id === 'home' ? 'home' : 'folder'} size={variant === 'field' ? 16 : 14} />
        <span className={styles['value']}>{label}</span>
        <Icon name="chevron" size={variant === 'field' ? 16 : 12} />
      </button>
      {!open && model.error && <span role="alert" className={styles['error']}>{t(model.error)}</span>}
      {open && trigger && (
        <PopupMenuCard
          id={panelId}
          label={heading ?? t('folders.title')}
          button={trigger}
          place={(box, viewport) => placePanel(box, placement, viewport)}
          closesOnFocusOutside
          onLeave={() => setOpen(false)}
          onEscape={close}
        >
          <FolderPickerPanel
            model={model}
            draft={variant === 'draft'}
            inherit={inherit}
            heading={heading ?? t('folders.title')}
            footer={footer}
            act={(action) => {
              // The order matters: an action may open something that takes the focus, and a later
              // `close` would pull it away again.
              close()
              action()
            }}
          />
        </PopupMenuCard>
      )}
    </div>
  )
}

const WIDTH = 360
const HEIGHT = 520
const MARGIN = 16
const GAP = 8
/** With less room than this the panel goes to the other side, if there is more. */
const LEAST_ROOM = 240

export function placePanel(trigger: Box, placement: 'below' | 'above', viewport: Size): Placement {
  const width = Math.min(WIDTH, viewport.width - 2 * MARGIN)
  // Starts 8 to the left of the trigger, then is kept inside the margins. With a trigger at 1100
  // in a window 1280 wide, 1092 is cut to 1280 - 360 - 16 = 904. The left margin is applied last,
  // so it wins if both cannot be met.
  const left = Math.max(MARGIN, Math.min(trigger.left - 8, viewport.width - width - MARGIN))
  const room = { above: trigger.top - GAP - MARGIN, below: viewport.height - trigger.bottom - GAP - MARGIN }
  const other = placement === 'above' ? 'below' : 'above'
  // Changes sides only if the wished side is short of room and the other has more; if both are
  // cramped, the roomier one is used, and on a tie the wished one.
  const side = room[placement] < LEAST_ROOM && room[other] > room[placement] ? other : placement
  return {
    width,
    left,
    maxHeight: Math.min(HEIGHT, viewport.height * 0.7, room[side]),
    ...(side === 'above' ? { bottom: viewport.height - trigger.top + GAP } : { top: trigger.bottom + GAP }),
  }
}
