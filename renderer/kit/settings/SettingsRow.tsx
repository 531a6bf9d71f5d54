/*
 * Draws one row of settings: an optional icon tile and status dot, then the label with its note,
 * and the control after them. The longer explanation is in the page from the start but hidden, and
 * the info button beside the label toggles it. Whether it is open is state of this row alone, so
 * it is closed again after the row was unmounted.
 */
import { type ReactNode, useId, useState } from 'react'

import { Icon, type IconName } from '../Icon.tsx'
import { IconTile, type TileTone } from '../IconTile.tsx'
import { useT } from '../texts.ts'
import styles from './SettingsRow.module.css'
import { ToneDot } from './ToneDot.tsx'

export interface SettingsRowProps {
  label: ReactNode
  note?: ReactNode
  /** The control. */
  children?: ReactNode
  /** The control stands under the text, as wide as the row. */
  stacked?: boolean
  /** "ok", "warn" or "danger"; any other is neutral. */
  dot?: string | undefined
  icon?: IconName | undefined
  /**
   * Colours only the icon tile, so it does nothing without an icon.
   */
  tone?: TileTone
  /** A longer explanation, shown on request. */
  info?: ReactNode
}

export function SettingsRow({ label, note, children, stacked = false, dot, icon, tone = 'blue', info }: SettingsRowProps) {
  const t = useT()
  const infoId = useId()
  const [explained, setExplained] = useState(false)
  // A condition that failed, as in "cond && control", passes false, and the box for the control
  // must not be drawn for it. Only undefined, null and false count as none: 0 or an empty string
  // still gets a box.
  const hasControl = children !== undefined && children !== null && children !== false
  return (
    <div className={styles['row']} data-stacked={stacked || undefined}>
      {icon && <IconTile icon={icon} tone={tone} size="lg" />}
      {dot && <ToneDot tone={dot} />}
      <div className={styles['body']}>
        <div className={styles['text']}>
          <div className={styles['label']}>
            {label}
            {info && (
              <button
                type="button"
                aria-label={t('settings.moreInfo')}
                title={t('settings.moreInfo')}
                aria-expanded={explained}
                aria-controls={infoId}
                className={styles['info']}
                onClick={() => setExplained(!explained)}
              >
                <Icon name="info" size={14} />
              </button>
            )}
          </div>
          {note && <div className={styles['note']}>{note}</div>}
          {info && <div id={infoId} hidden={!explained} className={styles['explanation']}>{info}</div>}
        </div>
        {hasControl && <div className={styles['control']}>{children}</div>}
      </div>
    </div>
  )
}
